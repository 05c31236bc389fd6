import { useEffect } from 'react';
import { useValue } from '../ui/useValue.ts';
import { SettingsController } from './SettingsController.ts';

/** The settings, for a page that is drawn again after every change, be it made in another window. */
export function useSettings(): SettingsController {
  useValue(SettingsController.instance.changes);
  useEffect(() => {
    const settings = SettingsController.instance;
    const following = settings.store.changedElsewhere.subscribe(() => settings.notify());
    return () => following.unsubscribe();
  }, []);
  return SettingsController.instance;
}
