import { firstValueFrom } from 'rxjs';
import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
import { quietly } from '../../network/quietly.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';

const dedupeKey = 'chat-stays-behind';
/** Whoever hands the phone on still looks at it. */
const stillLookFor = 1_000;

/** Uploads end with their account's visit, and nobody would look for them there. */
export function sayWhatStaysBehind(): void {
  // Of several things that stay behind, one card speaks.
  if (AppNotifications.instance.cards.some(({ key }) => key === dedupeKey)) return;
  AppNotifications.instance.warning(t('chat.notAllSent'), {
    dedupeKey,
    outlastsTheAccount: true,
    waitsForThem: false,
  });
}

/** For whoever makes way for another account, which may come much later. Should all arrive before, they would send it twice. */
export async function sayWhatMayStayBehind(
  visit: AccountVisit | null,
  lastTries: Promise<unknown>,
): Promise<void> {
  const unfinished = Unfinished.of(visit);
  // What is in doubt is back in its draft.
  const isAnythingOnItsWay = () =>
    [...unfinished.all('unfinished_sending'), ...unfinished.all('chat_unsent')].some(
      ({ what }) => what.isInDoubt !== true,
    );
  await quietly(() => lastTries, stillLookFor);
  if (!isAnythingOnItsWay()) return;
  sayWhatStaysBehind();
  while (isAnythingOnItsWay()) await firstValueFrom(unfinished.drops);
  if (!visit?.isOver) AppNotifications.instance.takeBack(dedupeKey);
}
