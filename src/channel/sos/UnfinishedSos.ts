import { readBool, readJson, readList, readObject, readText } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { OwnSos } from './OwnSos.ts';

/** A call for help as one channel knows it. */
export interface SosRequest {
  readonly room: string;
  readonly requestId: string;
  /** It was out, so the organisation's records have its start. */
  readonly wasOut: boolean;
}

const goOn = ['sending', 'unconfirmed', 'stopped'] as const;

/** What outlasts the page. */
export interface UnfinishedSos {
  /** How the call for help stands when the app is started anew; null for none. */
  readonly stands: (typeof goOn)[number] | null;
  readonly request: SosRequest | null;
  /** Those that are over for the person, and whose end the service has yet to hear of. */
  readonly owed: readonly SosRequest[];
}

type Store = SharedPrefsStorageService;

const keyOf = (scopeId: string) => `own_sos_unfinished::${scopeId}` as const;

export const UnfinishedSos = {
  read(store: Store, scopeId: string): UnfinishedSos {
    const json = readObject(readJson(store.getStringValue(keyOf(scopeId))));
    const stands = goOn.find((one) => one === json?.stands) ?? null;
    const request = readRequest(json?.request);
    const owed = readList(json?.owed).flatMap((one) => readRequest(one) ?? []);
    // Earlier versions kept one call, and beside it whether it was on.
    const former = readRequest(json);
    const wasOn = store.getBoolValue(`own_sos_is_on::${scopeId}`) && json?.isEnded !== true;
    void store.removeKey(`own_sos_is_on::${scopeId}`);
    if (wasOn) return { stands: former ? 'unconfirmed' : 'sending', request: former, owed };
    return { stands, request, owed: former ? [former] : owed };
  },

  /** At once in memory. The disk follows in its own time. */
  keep(store: Store, scopeId: string, sos: UnfinishedSos): void {
    const isNothing = !sos.stands && sos.owed.length === 0;
    void (isNothing
      ? store.removeKey(keyOf(scopeId))
      : store.setStringValue(keyOf(scopeId), JSON.stringify(sos)));
  },

  standsOf(sos: OwnSos): UnfinishedSos['stands'] {
    if (OwnSos.isOn(sos)) return OwnSos.isOut(sos) ? 'unconfirmed' : 'sending';
    return sos.kind === 'stopped' ? 'stopped' : null;
  },
};

function readRequest(value: unknown): SosRequest | null {
  const json = readObject(value);
  const [room, requestId] = [readText(json?.room), readText(json?.requestId)];
  return room && requestId ? { room, requestId, wasOut: readBool(json?.wasOut) ?? true } : null;
}
