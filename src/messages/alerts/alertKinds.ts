import type { JsonObject } from '../../network/contractReaders.ts';
import type { NoticeKey } from './phrasings.ts';

/** An `emergency` is a colleague's SOS. The branch's alarm comes with an alert of any kind. */
export type AlertKind = 'emergency' | 'call' | 'message' | 'broadcast' | 'channel' | 'update';

interface NamedAlert {
  readonly kind: AlertKind;
  /** The app's own words, for when nothing better is known. */
  readonly title: NoticeKey;
  readonly body: NoticeKey;
}

/** What each of the server's words for an alert means. */
export const alertKinds = {
  sos: { kind: 'emergency', title: 'sos.titleNoName', body: 'wake.sosText' },
  call: { kind: 'call', title: 'wake.call', body: 'wake.tapToSee' },
  message: { kind: 'message', title: 'wake.message', body: 'wake.tapToSee' },
  broadcast: { kind: 'broadcast', title: 'wake.notice', body: 'wake.tapToSee' },
  update: { kind: 'update', title: 'wake.update', body: 'wake.tapToSee' },
  invite: { kind: 'channel', title: 'wake.invite', body: 'wake.tapToAnswer' },
  channel: { kind: 'channel', title: 'wake.channel', body: 'wake.tapToSee' },
} as const satisfies Record<string, NamedAlert>;

const isNamed = (word: unknown): word is keyof typeof alertKinds =>
  typeof word === 'string' && Object.hasOwn(alertKinds, word);

/** An unknown word is news of a channel. */
export const alertNamed = (word: unknown): NamedAlert => alertKinds[isNamed(word) ? word : 'channel'];

/** Of an event or a push, which have the server's word. An `AppAlert` has its kind. */
export const isCallForHelp = ({ kind }: JsonObject | { wakeId: number; kind: string }): boolean =>
  alertNamed(kind).kind === 'emergency';
