import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { type Pressed, Unfinished } from '../../account/visit/Unfinished.ts';
import { isVoiceExpected } from '../../chat/isVoiceExpected.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

/** Then only their voice is missing. */
const hasArrived = ({ what }: Pressed): boolean => what.messageId !== undefined;

const goesOn = (asked: Pressed): boolean =>
  hasArrived(asked) ? isVoiceExpected(asked) : Unfinished.stillHolds(asked);

/** A call for help on whose way the page was killed goes on at once. */
export async function goOnWithCallsForHelp(visit: AccountVisit): Promise<void> {
  const asked = Unfinished.of(visit).take('unfinished_help', goesOn);
  if (asked.length === 0) return;
  const { goOnAskingForHelp } = await import('./goOnAskingForHelp.ts');
  await Promise.all(asked.map((one) => goOnAskingForHelp(visit, one)));
}

/** Sent so late, it would call people to a place that they may have left. */
export function nameLateCallsForHelp(visit: AccountVisit): void {
  const unfinished = Unfinished.of(visit);
  const say = (words: string, key: string, of: readonly Pressed[]) => {
    if (of.length > 0) AppNotifications.instance.critical(words, key, { news: unfinished.untilRead(of) });
  };
  const late = unfinished.take('unfinished_help');
  say(
    'Your call for help went out, but perhaps without your voice.',
    'help-voice',
    late.filter((asked) => hasArrived(asked)),
  );
  say(
    'Perhaps nobody was told that you need help: the app was closed meanwhile. Ask again if you still do.',
    'help-cut-off',
    late.filter((asked) => !hasArrived(asked)),
  );
}
