/*
 * Draws everything of a thread that is still being sent: first the cards of pictures sent
 * together, then the single uploads. Each group comes from its own observable value, and the
 * buttons hand the card or upload back to the object that owns it, so this component keeps no
 * state of sending itself.
 */
import type { PendingAttachment } from '../../../chat/uploads/PendingAttachment.ts';
import { type ConversationId, keyOf } from '../../../messages/ConversationId.ts';
import { useValue } from '../../../ui/useValue.ts';
import { usePictureWidth } from '../../bubbles/media/usePictureWidth.ts';
import type { ChatThread } from '../../thread/ChatThread.ts';
import { ChatVideoPlayer } from '../../viewers/video/ChatVideoPlayer.tsx';
import { SendOnItsWayCard } from './SendOnItsWayCard.tsx';
import { UploadingBubble } from './UploadingBubble.tsx';

/** What the server does not have yet. It stands under the newest message. */
export function OnTheirWay({ thread: { attaching, inputs } }: { thread: ChatThread }) {
  const { together } = attaching;
  const cards = useValue(together.cards);
  const uploads = useValue(attaching.uploads);
  const width = usePictureWidth();
  return (
    <>
      {cards.map((card) => (
        <SendOnItsWayCard
          key={card.id}
          send={card}
          meantFor={anotherTeam(card.conversation, inputs.conversation)}
          width={width}
          onRetry={() => void together.sendTheRestAgain(card)}
          onDiscard={() => together.forget(card)}
        />
      ))}
      {uploads.map((upload) => (
        <UploadingBubble
          key={upload.id}
          upload={upload}
          width={width}
          onDrop={() => attaching.drop(upload)}
          onRetry={() => void attaching.tryAgain(upload)}
          onWatch={() => watchWhatIsGoing(upload)}
        />
      ))}
    </>
  );
}

/**
 * Plays the file from this device, as there is nothing to fetch from the server yet. An empty name
 * becomes "Video".
 */
function watchWhatIsGoing({ file, poster, name }: PendingAttachment): void {
  void ChatVideoPlayer.open({ messageId: 0, localFile: file, poster, title: name || 'Video' });
}

/**
 * Gives a name only if the send belongs elsewhere than the conversation now open. Conversations
 * are compared by key, since two objects can mean the same one. One without a name gives undefined
 * too, and the card then looks like any other.
 */
function anotherTeam(meant: ConversationId, here: ConversationId): string | undefined {
  return keyOf(meant) !== keyOf(here) && 'name' in meant ? meant.name : undefined;
}
