import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { readBool, readJson, readObject, readText } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';

/** A call for help of this person's that the service may still have, though the page that sent it may have gone. */
export interface UnfinishedSos {
  readonly room: string;
  readonly requestId: string;
  /** By the person. The service has yet to hear of it. */
  readonly isEnded: boolean;
}

const key = (): PlainKey => `own_sos_unfinished::${AccountVisit.current.value?.scopeId ?? ''}`;

export const UnfinishedSos = {
  read(store: SharedPrefsStorageService): UnfinishedSos | null {
    const json = readObject(readJson(store.getStringValue(key())));
    const [room, requestId] = [readText(json?.room), readText(json?.requestId)];
    return room && requestId ? { room, requestId, isEnded: readBool(json?.isEnded) === true } : null;
  },

  /** At once in memory. The disk follows in its own time. */
  keep(store: SharedPrefsStorageService, sos: UnfinishedSos | null): void {
    void (sos ? store.setStringValue(key(), JSON.stringify(sos)) : store.removeKey(key()));
  },
};
