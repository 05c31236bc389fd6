import { ago } from '../../host/ago.ts';
import { readBool, readInt, readJson, readList, readObject, readText } from '../../host/readers.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { OwnSos } from './OwnSos.ts';

/** A call for help as one channel knows it. */
export interface SosRequest {
  readonly room: string;
  readonly requestId: string;
  /** It was out, so the organisation's records have its start. */
  readonly wasOut: boolean;
}

/** One that is over for the person. */
export interface EndedSos extends SosRequest {
  /** When the service heard of its end. Null as long as it has not. */
  readonly heardAt: number | null;
}

/** What outlasts the page. */
export interface UnfinishedSos {
  /** How the call for help stands when the app is started anew; null for none. */
  readonly stands: OwnSos | null;
  readonly request: SosRequest | null;
  readonly over: readonly EndedSos[];
}

/** An end that the service heard longer ago is not told again by a new page: another device of theirs may call by now. */
const isTakenUpFor = 10 * 60_000;

type Store = SharedPrefsStorageService;

const keyOf = (scopeId: string) => `own_sos_unfinished::${scopeId}` as const;

export const UnfinishedSos = {
  read(store: Store, scopeId: string): UnfinishedSos {
    const json = readObject(readJson(store.getStringValue(keyOf(scopeId))));
    const stands = readStanding(json);
    const request = readRequest(json?.request);
    const owed = readList(json?.owed).flatMap((one) => readRequest(one) ?? []);
    const heard = readList(json?.heard).flatMap((one) => readHeard(one) ?? []);
    // Earlier versions kept one call, and beside it whether it was on.
    const former = readRequest(json);
    const wasOn = store.getBoolValue(`own_sos_is_on::${scopeId}`) && json?.isEnded !== true;
    void store.removeKey(`own_sos_is_on::${scopeId}`);
    const over = [
      ...(former && !wasOn ? [former] : owed).map((one) => ({ ...one, heardAt: null })),
      ...heard,
    ];
    return wasOn
      ? { stands: { kind: former ? 'unconfirmed' : 'sending' }, request: former, over }
      : { stands, request, over };
  },

  stands: (store: Store, scopeId: string): boolean =>
    readStanding(readObject(readJson(store.getStringValue(keyOf(scopeId))))) !== null,

  /**
   * At once in memory. The disk follows in its own time. Earlier versions end whatever is `owed` as soon as they are on the
   * channel, so what the service has heard stands apart. False once the disk has refused it.
   */
  async keep(store: Store, scopeId: string, { stands, request, over }: UnfinishedSos): Promise<boolean> {
    const owed = over.filter(({ heardAt }) => heardAt === null);
    const heard = over.filter(({ heardAt }) => heardAt !== null);
    const isNothing = !stands && over.length === 0;
    await (isNothing
      ? store.removeKey(keyOf(scopeId))
      : store.setStringValue(
          keyOf(scopeId),
          JSON.stringify({ stands: stands?.kind ?? null, why: whyNot(stands), request, owed, heard }),
        ));
    return store.isKept(keyOf(scopeId));
  },

  /** One that has failed is shown until they have closed it, however often the page begins anew. */
  standsOf(sos: OwnSos): UnfinishedSos['stands'] {
    if (OwnSos.isOn(sos)) return { kind: OwnSos.isOut(sos) ? 'unconfirmed' : 'sending' };
    return OwnSos.hasFailed(sos) ? sos : null;
  },
};

const whyNot = (stands: OwnSos | null) => (stands?.kind === 'notSent' ? stands.why : undefined);

function readStanding(json: Record<string, unknown> | null): OwnSos | null {
  switch (json?.stands) {
    case 'sending':
    case 'unconfirmed':
    case 'stopped':
      return { kind: json.stands };
    case 'notSent':
      return { kind: 'notSent', why: readText(json.why) ?? '' };
    default:
      return null;
  }
}

function readRequest(value: unknown): SosRequest | null {
  const json = readObject(value);
  const [room, requestId] = [readText(json?.room), readText(json?.requestId)];
  return room && requestId ? { room, requestId, wasOut: readBool(json?.wasOut) ?? true } : null;
}

function readHeard(value: unknown): EndedSos | null {
  const request = readRequest(value);
  const heardAt = readInt(readObject(value)?.heardAt);
  return request && heardAt !== null && ago(heardAt) < isTakenUpFor ? { ...request, heardAt } : null;
}
