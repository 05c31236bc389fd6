import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { type Pressed, Unfinished } from '../../account/visit/Unfinished.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { isVoiceExpected } from './isVoiceExpected.ts';

/** Then only their voice is missing. */
const hasArrived = ({ what }: Pressed): boolean => what.messageId !== undefined;

const goesOn = (asked: Pressed): boolean =>
  hasArrived(asked) ? isVoiceExpected(asked) : Unfinished.stillHolds(asked);

/** A call for help on whose way the page was killed goes on at once. */
export async function goOnWithCallsForHelp(visit: AccountVisit): Promise<void> {
  const asked = Unfinished.of(visit).take('unfinished_help', goesOn);
  if (asked.length === 0) return;
  const { goOnAskingForHelp } = await import('./askForHelp.tsx');
  await Promise.all(asked.map((one) => goOnAskingForHelp(visit, one)));
}

/** Sent so late, it would call people to a place that they may have left. */
export function nameLateCallsForHelp(visit: AccountVisit): void {
  const unfinished = Unfinished.of(visit);
  for (const asked of unfinished.take('unfinished_help')) {
    void unfinished.drop('unfinished_help', asked.id);
    if (hasArrived(asked))
      AppNotifications.instance.critical(
        'Your call for help went out, but perhaps without your voice.',
        'help-voice',
      );
    else
      AppNotifications.instance.critical(
        'Perhaps nobody was told that you need help: the app was closed meanwhile. Ask again if you still do.',
        'help-cut-off',
      );
  }
}
