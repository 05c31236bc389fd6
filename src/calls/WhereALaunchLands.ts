import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** Tells whether the app is opening on a call that rings. */
export const WhereALaunchLands = {
  /** The entry asks this, so nothing of the calls is loaded unless something is written down. */
  async onTheCall(store: SharedPrefsStorageService): Promise<boolean> {
    try {
      if (!store.getStringValue('call_ringing_now')) return false;
      const { ringingRightNow } = await import('./notices/writtenRing.ts');
      return ringingRightNow(store) !== null;
    } catch {
      return false;
    }
  },
};
