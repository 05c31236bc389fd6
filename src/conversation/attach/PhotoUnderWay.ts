import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { Unfinished } from '../../account/visit/Unfinished.ts';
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
      return await cameraChannel.takePhoto();
    } finally {
      // Where the account has gone, nobody has it.
      if (!visit.isOver) void unfinished.drop('unfinished_photo', id);
    }
  },

  /** The phone has kept what they took. It goes where they took it for, as it would have. */
  async goOn(visit: AccountVisit): Promise<void> {
    const unfinished = Unfinished.of(visit);
    const left = unfinished
      .take('unfinished_photo')
      .toSorted((one, other) => other.pressedAt - one.pressedAt);
    const [latest] = left;
    if (!latest) return;
    const file = await cameraChannel.takeKept();
    if (visit.isOver) return;
    const conversation = Unfinished.stillHolds(latest) ? readConversationId(latest.what.conversation) : null;
    if (!file || !conversation) {
      AppNotifications.instance.warning(t('chat.noPhotoWasSent'), { news: unfinished.untilRead(left) });
      return;
    }
    AppNotifications.instance.info(t('chat.photoGoesOn'));
    const sending = SendsInFlight.of(visit).begin({ conversation, kind: 'image', file, name: file.name });
    for (const { kind, id } of left) void unfinished.drop(kind, id);
    const failed = await sending;
    if (failed) sayItWasNotSent(failed);
  },
};
