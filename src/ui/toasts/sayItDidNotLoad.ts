import { t } from '../texts/PttLocalizations.ts';
import { AppNotifications } from './AppNotifications.ts';

/** For what a person has asked for, when its script is not on the device yet and the network is gone. */
export function sayItDidNotLoad(): undefined {
  AppNotifications.instance.error(t('entry.checkConnection'), { whenLocked: true, waitsForThem: false });
}
