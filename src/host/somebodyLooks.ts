import { appLifecycle } from './appLifecycle.ts';
import { ThePhoneIsLocked } from './ThePhoneIsLocked.ts';

/** The app is on screen, and the phone is not locked. */
export const somebodyLooks = (): boolean =>
  appLifecycle.value === 'resumed' && !ThePhoneIsLocked.instance.locked.value;
