import { timeUntil } from '../../host/timeUntil.ts';
import { parseIsoDate } from '../../network/isoDate.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';

/** Also where nobody knows until when it lasts. */
export const sessionHasRunOut = (store: SharedPrefsStorageService): boolean =>
  timeUntil(parseIsoDate(store.getStringValue('api_session_expires_at') ?? '') ?? 0) <= 0;
