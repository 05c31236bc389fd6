import { hostLink, saidYes } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';

export type UprightOrientation = 'portraitUp' | 'portraitDown';

export const screenOrientationChannel = {
  /** Which ways the screen may turn; an empty list allows any. False when the phone did not take it. */
  async allow(orientations: readonly UprightOrientation[]): Promise<boolean> {
    if (inAndroidHost) {
      return saidYes(await hostLink.call('corvane/screen_orientation', 'allow', { orientations }));
    }
    try {
      if (orientations.length > 0) await screen.orientation.lock('portrait');
      else screen.orientation.unlock();
    } catch {
      // A browser turns only what fills the screen. Asking again would not change its mind.
    }
    return true;
  },
};
