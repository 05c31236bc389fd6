/*
 * Draws the inside of a bubble. The content's kind is turned into a card, a medium or nothing by
 * `cardOf`, and the words follow where the content has a text. An empty text is still drawn when
 * there is no card, so such a bubble keeps its paragraph. Presses go out through the bubble's
 * actions, together with the message they concern.
 */
import type { ReactNode } from 'react';
import ExpiredIcon from '~icons/material-symbols/timer-off-outline-rounded';
import { locationSummary } from '../../../messages/ChatLocationMessage.ts';
import type { MessageContent } from '../../../messages/contentOf.ts';
import { PlaceMapCard } from '../../../places/cards/PlaceMapCard.tsx';
import { VoiceMessageBubble } from '../../voice/VoiceMessageBubble.tsx';
import type { BubbleProps } from '../BubbleProps.ts';
import { FileAttachmentBubble } from '../media/FileAttachmentBubble.tsx';
import { MediaInABubble } from '../media/MediaInABubble.tsx';
import { CallEventCard } from './CallEventCard.tsx';
import { ContactCard } from './ContactCard.tsx';
import { HelpWantedCard } from './HelpWantedCard.tsx';
import { InWords } from './InWords.tsx';
import { LivePlaceInABubble } from './LivePlaceInABubble.tsx';
import { Words } from './Words.tsx';

/**
 * Adds the album and its caption to the kinds that MessageContent brings. Each kind in this union
 * needs a case in `cardOf`.
 */
export type BubbleContent = MessageContent | { readonly kind: 'album'; readonly text: string };

interface MessageBodyProps {
  content: BubbleContent;
  bubble: BubbleProps;
}

/** What a bubble holds: a card or a medium, words, or both. */
export function MessageBody({ content, bubble }: MessageBodyProps) {
  const card = cardOf(content, bubble);
  return (
    <>
      {card}
      {'text' in content && (content.text || !card) && (
        <Words
          text={content.text}
          language={bubble.message.language}
          marked={bubble.marked}
          isCurrentMatch={bubble.isCurrentMatch}
        />
      )}
    </>
  );
}

/**
 * Gives something falsy where there is no card to draw: for 'text' and 'other', for a call without
 * its record, and for a file whose attachment is missing. MessageBody relies on that to decide
 * whether an empty text is drawn.
 */
function cardOf(content: BubbleContent, bubble: BubbleProps): ReactNode {
  const { message, actions } = bubble;
  switch (content.kind) {
    case 'text':
    case 'other':
      return null;
    case 'call':
      return content.call && <CallEventCard call={content.call} mine={message.mine} />;
    case 'contact': {
      const { userId, name } = content.contact;
      return <ContactCard name={name} onOpen={() => actions.openPerson(userId)} />;
    }
    case 'expired':
      return <InWords icon={ExpiredIcon} text="Photo expired" />;
    case 'album':
    case 'image':
    case 'video':
      return <MediaInABubble kind={content.kind} bubble={bubble} />;
    case 'voice':
      return <VoiceMessageBubble message={message} onPress={() => actions.openMedia(message)} />;
    case 'file':
      return (
        message.attachment && (
          <FileAttachmentBubble attachment={message.attachment} onOpen={() => actions.openMedia(message)} />
        )
      );
    case 'location':
      return (
        <PlaceMapCard
          place={content.place}
          label={locationSummary(content.place)}
          onTap={() => actions.openPlace(message, content.place)}
        />
      );
    case 'live_location':
      return <LivePlaceInABubble share={content.share} bubble={bubble} />;
    // A voice attachment is drawn inside the card, by asking this function again for the kind
    // 'voice'. That case reads only the message, so the text handed over here is not used. With
    // another attachment, or none, `voice` is false.
    case 'sos':
      return (
        <HelpWantedCard
          message={message}
          onOpenPlace={(place) => actions.openPlace(message, place)}
          voice={message.attachment?.kind === 'voice' && cardOf({ kind: 'voice', text: '' }, bubble)}
        />
      );
    default:
      // Type-checks only while each kind has its case above: a kind added to the union without one
      // becomes a type error here.
      return content satisfies never;
  }
}
