/*
 * Lets the person choose one image, shrinks it and has the chat put it in the place of the picture
 * in message `id`. While that runs, the thread's shared `writing` state says `sending`, which also
 * turns away a second call. The outcome ends in a toast, in a reload of the thread, or in both.
 */
import { sayIfCutOff } from '../../account/visit/sayIfCutOff.ts';
import { pictureSendErrorMessage } from '../../chat/uploads/ImageSendOutcome.ts';
import { chooseFiles } from '../../host/files/chooseFiles.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { shrinkAndSend } from './shrinkAndSend.ts';

/** Puts another picture in the place of one that the person has sent. */
export async function replacePhoto(thread: ChatThread, { id }: ChatMessage): Promise<void> {
  const { writing, chat } = thread;
  if (writing.state.value.sending) return;
  const [file] = await chooseFiles({ accept: 'image/*' });
  // `file` is undefined when the choice comes back empty. The dialog can stay open for long, so
  // the thread may have closed meanwhile.
  if (!file || thread.isClosed) return;
  writing.update({ sending: true });
  const outcome = await sayIfCutOff(thread.visit, { thing: 'picture' }, () =>
    shrinkAndSend(file, (picture) => chat.replacePhotoForOutcome(id, picture)),
  );
  // Cleared before the check of the visit, so that the early return does not leave `sending` set.
  writing.update({ sending: false });
  if (thread.visit.isOver) return;

  const toasts = AppNotifications.instance;
  if (!outcome.ok) {
    const saysWhy = outcome.error === 'tooLarge' || outcome.error === 'network';
    const words = saysWhy ? pictureSendErrorMessage(outcome) : 'Could not replace the picture';
    // Without an answer nobody knows whether the picture was replaced, so `unanswered` gets its
    // own words instead of a plain failure.
    toasts.error(outcome.error === 'unanswered' ? t('action.unsure') : words);
  } else if (!thread.inputs.mayRead) toasts.success('Picture replaced');
  // Runs after a failure too. Somebody who may not read gets no reload, and so gets the toast of
  // success instead.
  if (thread.inputs.mayRead) await thread.loading.refresh();
}
