import { LivingWindow, type Unmovable } from '../host/LivingWindow.ts';
import { AppNotifications } from './toasts/AppNotifications.ts';

const whatRuns: Record<Unmovable, string> = {
  call: 'A call is on. Reload when it is over.',
  sos: 'An SOS is on. Reload when it is over.',
};

/** For a button. Whatever would end with the page must end first. */
export function reloadThePage(): void {
  const running = LivingWindow.instance.runs();
  if (running)
    AppNotifications.instance.warning(whatRuns[running], { dedupeKey: 'reload-later', waitsForThem: false });
  else location.reload();
}
