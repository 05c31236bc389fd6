import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

/** A call for help on whose way the page was killed goes on at once. */
export async function goOnWithCallsForHelp(visit: AccountVisit): Promise<void> {
  const asked = Unfinished.of(visit).take('unfinished_help').filter(Unfinished.stillHolds);
  if (asked.length === 0) return;
  const { goOnAskingForHelp } = await import('./askForHelp.tsx');
  await Promise.all(asked.map((one) => goOnAskingForHelp(visit, one)));
}

/** Sent so late, it would call people to a place that they may have left. */
export function nameLateCallsForHelp(visit: AccountVisit): void {
  const unfinished = Unfinished.of(visit);
  for (const asked of unfinished.all('unfinished_help')) {
    if (Unfinished.stillHolds(asked)) continue;
    void unfinished.drop('unfinished_help', asked.id);
    AppNotifications.instance.critical(
      'Perhaps nobody was told that you need help: the app was closed meanwhile. Ask again if you still do.',
      'help-cut-off',
    );
  }
}
