import { readText } from '../../host/readers.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { AnyTextKey } from '../../ui/texts/TextKey.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { AccountVisit } from './AccountVisit.ts';
import { Unfinished } from './Unfinished.ts';

/** What the next start calls one of them, and several. */
const words = {
  picture: ['chat.cutOff.picture', 'chat.cutOff.pictures'],
  video: ['chat.cutOff.video', 'chat.cutOff.videos'],
  voice: ['chat.cutOff.voice', 'chat.cutOff.voices'],
  location: ['chat.cutOff.location', 'chat.cutOff.locations'],
  contact: ['chat.cutOff.contact', 'chat.cutOff.contacts'],
  forwarded: ['chat.cutOff.forwarded', 'chat.cutOff.forwarded'],
  removal: ['chat.cutOff.removal', 'chat.cutOff.removal'],
  report: ['chat.cutOff.report', 'chat.cutOff.report'],
  block: ['chat.cutOff.block', 'chat.cutOff.block'],
  password: ['chat.cutOff.password', 'chat.cutOff.password'],
} as const satisfies Readonly<Record<string, readonly [AnyTextKey, AnyTextKey]>>;

type Thing = keyof typeof words;

/** A file has its own name. */
export type SentThing = { readonly thing: Thing } | { readonly name: string };

const isAThing = (text: string | null): text is Thing => text !== null && Object.hasOwn(words, text);

/**
 * For what ends with its page. Should the phone kill that meanwhile, the next start says that it may not have arrived;
 * otherwise `work` tells its outcome itself.
 */
export async function sayIfCutOff<T>(
  visit: AccountVisit | null,
  what: SentThing,
  work: () => Promise<T>,
): Promise<T> {
  const [unfinished, id] = [Unfinished.of(visit), crypto.randomUUID()];
  void unfinished.keep('unfinished_sending', id, what);
  try {
    return await work();
  } finally {
    // Where the account has gone, nobody was told.
    if (!visit?.isOver) void unfinished.drop('unfinished_sending', id);
  }
}

/** In one sentence. */
export function sayWhatWasCutOff(visit: AccountVisit): void {
  const unfinished = Unfinished.of(visit);
  const left = unfinished.take('unfinished_sending');
  const counts = new Map<string, number>();
  for (const { what } of left) {
    const thing = readText(what.thing);
    const name = isAThing(thing) ? thing : readText(what.name);
    if (name) counts.set(name, (counts.get(name) ?? 0) + 1);
  }
  const things = [...counts].map(([name, count]) =>
    isAThing(name) ? t(words[name][count > 1 ? 1 : 0], { count }) : name,
  );
  if (things.length > 0)
    AppNotifications.instance.warning(t('chat.cutOff', { things }), {
      news: unfinished.untilRead(left),
      duration: 10_000,
    });
}
