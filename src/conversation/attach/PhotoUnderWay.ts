import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { type Pressed, Unfinished } from '../../account/visit/Unfinished.ts';
import { SendsInFlight } from '../../chat/uploads/SendsInFlight.ts';
import { cameraChannel } from '../../host/channels/cameraChannel.ts';
import { readConversationId } from '../../messages/ConversationId.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import type { ChatThread } from '../thread/ChatThread.ts';
import { sayItWasNotSent } from './sayItWasNotSent.ts';

/** One that is taken for a conversation. The phone often kills the app's page behind its camera. */
export const PhotoUnderWay = {
  /** Null when none was taken. */
  async take({ visit, inputs }: ChatThread): Promise<File | null> {
    const [unfinished, id] = [Unfinished.of(visit), crypto.randomUUID()];
    void unfinished.keep('unfinished_photo', id, { conversation: inputs.conversation });
    try {
      return await cameraChannel.takePhoto(id);
    } finally {
      // Where the account has gone, nobody has it.
      if (!visit.isOver) void unfinished.drop('unfinished_photo', id);
    }
  },

  /** The phone has kept what they took. Each goes where they took it for, as it would have. */
  async goOn(visit: AccountVisit): Promise<void> {
    const left = Unfinished.of(visit).take('unfinished_photo');
    await Promise.all(left.map((photo) => goOnWith(photo, visit)));
  },
};

async function goOnWith(photo: Pressed, visit: AccountVisit): Promise<void> {
  const { kind, id, what } = photo;
  const unfinished = Unfinished.of(visit);
  const file = await cameraChannel.takeKept(id);
  if (visit.isOver) return;
  const conversation = Unfinished.stillHolds(photo) ? readConversationId(what.conversation) : null;
  if (!file || !conversation) {
    const news = unfinished.untilRead([photo]);
    // A card for each, or only the last would count as read.
    AppNotifications.instance.warning(t('chat.noPhotoWasSent'), { dedupeKey: id, news });
    return;
  }
  AppNotifications.instance.info(t('chat.photoGoesOn'));
  const sending = SendsInFlight.of(visit).begin({ conversation, kind: 'image', file, name: file.name });
  void unfinished.drop(kind, id);
  const failed = await sending;
  if (failed) sayItWasNotSent(failed);
}
