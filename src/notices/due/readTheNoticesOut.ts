/*
 * Turns a list of due notices into one spoken announcement. It drops what may not or need not be
 * read, words the first that is left, and hands this to the speech service with the ids and the
 * highest priority of the whole group. Then it waits for the service, and starts again with the
 * same group if the first notice ended in the meantime. Nothing is marked as heard here: the marks
 * are just read.
 */
import { ServerClock } from '../../account/requests/ServerClock.ts';
import { bareNoticeId } from '../../messages/bareNoticeId.ts';
import type { MessagePriority } from '../../messages/MessagePriority.ts';
import { parseInteger } from '../../network/contractReaders.ts';
import { serverSpeechPath } from '../../speech/engine/server/serverSpeechPath.ts';
import { noticeReadOnceKey } from '../../speech/noticeReadOnceKey.ts';
import type { SaidMarks } from '../../speech/SaidMarks.ts';
import type { TtsService } from '../../speech/TtsService.ts';
import { ANoticeThatWasStopped } from '../ANoticeThatWasStopped.ts';
import { bodyRepeatsTitle } from '../bodyRepeatsTitle.ts';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import { NoticeShowRule } from '../NoticeShowRule.ts';

/**
 * The order matters: `find` takes the first that occurs, so one critical notice outweighs several
 * high ones. Where neither occurs, the priority is `normal`.
 */
const highestFirst: readonly MessagePriority[] = ['critical', 'high'];

/**
 * Reads the first of those that ask for it and were not heard yet, and says how many more there are. What the person
 * doesn't listen to is not counted.
 */
export async function readTheNoticesOut(
  notices: readonly NoticeItemEntity[],
  speech: Pick<TtsService, 'speakNotification' | 'readsNoticesOf'>,
  marks: SaidMarks,
): Promise<void> {
  const unheard = notices.filter(
    (notice) =>
      notice.speakRequested &&
      speech.readsNoticesOf(isOfASystem(notice)) &&
      !isOver(notice) &&
      !marks.alreadySaid(noticeReadOnceKey(notice.uniqueId)),
  );
  const [first] = unheard;
  // This also ends the repeated calls. A notice that is over is filtered out the next time, so the
  // list gets shorter with each round until one is read or none is left.
  if (!first) return;
  // 'notice-7' gives 7, and an id without a readable number gives 0.
  const number = parseInteger(bareNoticeId(first.uniqueId)) ?? 0;
  // All the ids go along, not just that of the notice being read, because the sentence speaks for
  // the others too by counting them.
  await speech.speakNotification(
    { source: 'channelNotice', text: sentence(first, unheard.length - 1) },
    {
      isSystem: isOfASystem(first),
      noticeIds: unheard.map(({ uniqueId }) => uniqueId),
      priority: highestFirst.find((high) => unheard.some(({ priority }) => priority === high)) ?? 'normal',
      expiresAt: first.endsAt,
      serverSpeech: serverSpeechPath(number, first.serverSpeech, 'news'),
    },
  );
  // If it was over before its turn, it was not read, and nobody has heard that there are others.
  if (isOver(first)) await readTheNoticesOut(unheard, speech, marks);
}

/**
 * Asked again after the wait, so it must look at the present state and the server's time at each
 * call.
 */
const isOver = (notice: NoticeItemEntity) =>
  ANoticeThatWasStopped.wasStopped(notice.uniqueId) || NoticeShowRule.hasRunOut(notice, ServerClock.at());

const isOfASystem = ({ systemName }: NoticeItemEntity) => systemName !== null;

function sentence(notice: NoticeItemEntity, more: number): string {
  // Trimmed first, or a space after the last mark would hide it from the test below and 'Ready? '
  // would get a second one.
  const [title, description] = [notice.title.trim(), notice.description.trim()];
  const heading = /[.!?]$/.test(title) ? title : `${title}.`;
  const others = more === 1 ? 'There is 1 more unread notice.' : `There are ${more} more unread notices.`;
  // A part that is left out is false or empty, and the filter removes it before joining, so no
  // double spaces arise. 'Drill' without a description and with one more gives 'Channel notice.
  // Drill. There is 1 more unread notice.'
  return [
    'Channel notice.',
    !bodyRepeatsTitle(title, description) && heading,
    description,
    more > 0 && others,
  ]
    .filter(Boolean)
    .join(' ');
}
