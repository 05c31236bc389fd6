/*
 * Draws one chat message as a bubble, from the line about its sender down to its reactions and
 * time. The message is first reduced to a content kind, which decides where the time stands and
 * what a tap does; words in the content overrule the first of these. No state is kept here: taps
 * are handed to `actions` with the message, and new props or a change in the directory bring a new
 * drawing. Clicks stop at the bubble once it has handled them, and otherwise travel on to the row
 * around it.
 */
import { type CSSProperties, type MouseEvent, memo } from 'react';
import ForwardIcon from '~icons/material-symbols/forward-rounded';
import { captionOf } from '../../messages/ChatEntry.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import { chatTextDirection } from '../../messages/chatTextDirection.ts';
import { contentOf } from '../../messages/contentOf.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { useValue } from '../../ui/useValue.ts';
import type { BubbleProps } from './BubbleProps.ts';
import { type BubbleContent, MessageBody } from './body/MessageBody.tsx';
import { QuotedBlock } from './body/QuotedBlock.tsx';
import styles from './MessageBubble.module.css';
import { MiniAvatar } from './MiniAvatar.tsx';
import { MessageReactionsStrip } from './reactions/MessageReactionsStrip.tsx';
import { roomForTime, SentAt, type TimePlace } from './SentAt.tsx';
import { WhoSentItLine } from './WhoSentItLine.tsx';

/**
 * Colour numbers wrap around at this count: 5 stays 5, 6 becomes 0 and 13 becomes 1. The style
 * sheet must have as many colours as this says.
 */
const systemColours = 6;

/** Where the time of a bubble without words stands, and whether a tap on it opens the medium instead of the menu. */
const ways: Record<BubbleContent['kind'], { time: TimePlace; opensOnATap?: true }> = {
  text: { time: 'corner' },
  other: { time: 'corner' },
  album: { time: 'overMedia', opensOnATap: true },
  image: { time: 'overMedia', opensOnATap: true },
  video: { time: 'overMedia', opensOnATap: true },
  voice: { time: 'corner', opensOnATap: true },
  file: { time: 'below', opensOnATap: true },
  expired: { time: 'corner' },
  contact: { time: 'below' },
  call: { time: 'below' },
  location: { time: 'below' },
  live_location: { time: 'below' },
  sos: { time: 'below' },
};

/** One message on its sender's side. A long press is left to the row around it. */
export const MessageBubble = memo(function MessageBubble(props: BubbleProps) {
  const { message, together, firstOfRun, lastOfRun, inSystemThread, choosing, actions } = props;
  // Of a guest, on a card, and in a quote of one.
  useValue(DirectoryNames.instance.changes);
  // Has to stay below `useValue`: a message can be deleted while it is on screen, and React needs
  // the same hooks in each render.
  if (message.deleted) return null;

  const { replyTo, systemColour } = message;
  // Messages shown together are an album whatever `contentOf` would say of the first, and share
  // one caption.
  const content: BubbleContent = together
    ? { kind: 'album', text: captionOf({ messages: together }) }
    : contentOf(message);
  // An empty `forwardedFrom` ends here and draws no line. Otherwise the directory is asked by id,
  // with the name from the message passed along.
  const forwardedFrom =
    message.forwardedFrom &&
    DirectoryNames.instance.label(message.forwardedFromUserId, message.forwardedFrom);
  // Doubles as the switch for the strip of reactions: undefined when there are none, in a system
  // thread, or when no such action was given.
  const react = message.reactions.length > 0 && !inSystemThread ? actions.react : undefined;
  // The strip needs a foot under the content, so the time joins it there even if it would
  // otherwise lie over the words or the picture.
  const timePlace = react ? 'below' : timePlaceOf(content);
  const time = <SentAt message={message} place={timePlace} />;

  function openMenu(event: MouseEvent) {
    // Leaves before the event is touched, so while choosing the click still reaches the row, and a
    // right click gets the browser's own menu.
    if (choosing || inSystemThread) return;
    event.preventDefault();
    event.stopPropagation();
    // `currentTarget` is the bubble, since both handlers sit on it, while `target` might be a
    // single word inside. The menu is therefore placed by the whole bubble, also when `tap` calls
    // this.
    actions.openMenu(message, event.currentTarget.getBoundingClientRect());
  }

  function tap(event: MouseEvent) {
    // The inner control has had its turn by now, as clicks travel outwards. Without this check a
    // tap on a link would open the menu as well.
    if (choosing || isTapOnAControl(event)) return;
    if (!ways[content.kind].opensOnATap) return openMenu(event);
    // Keeps the row from acting on the same tap. Media open in a system thread, too, since only
    // the menu is refused there.
    event.stopPropagation();
    actions.openMedia(message);
  }

  return (
    <div
      className={styles[lookOf(message)]}
      data-first={firstOfRun || undefined}
      data-last={lastOfRun || undefined}
      data-call-for-help={content.kind === 'sos' || undefined}
      data-emergency={message.emergencyAlert ? true : undefined}
      data-system-colour={systemColour === null ? undefined : systemColour % systemColours}
    >
      {lastOfRun && !message.mine ? (
        <MiniAvatar message={message} onOpen={actions.openPerson} />
      ) : (
        <span className="visually-hidden">{whoseIs(message)}</span>
      )}
      {/* biome-ignore lint/a11y: the keyboard opens the menu from the row around the bubble */}
      <div
        className={styles.bubble}
        style={
          timePlace === 'below' ? undefined : ({ '--room-for-time': roomForTime(message) } as CSSProperties)
        }
        onClick={tap}
        onContextMenu={openMenu}
      >
        <WhoSentItLine message={message} />
        {forwardedFrom && (
          <div className={styles.forwarded}>
            <ForwardIcon aria-hidden="true" />
            Forwarded from <bdi>{forwardedFrom}</bdi>
          </div>
        )}
        {replyTo && <QuotedBlock quoted={replyTo} onShow={() => actions.showQuoted(replyTo.id)} />}
        <MessageBody content={content} bubble={props} />
        {timePlace === 'below' ? (
          <div className={styles.foot}>
            {react && (
              <MessageReactionsStrip
                reactions={message.reactions}
                mine={message.mine}
                onMark={(mark) => react(message, mark)}
                onShowWho={() => actions.showWhoReacted?.(message)}
              />
            )}
            {time}
          </div>
        ) : (
          time
        )}
      </div>
    </div>
  );
});

/** For those who don't see on which side it stands, and next to whose face. A system names itself. */
function whoseIs({ mine, origin, sender }: ChatMessage): string {
  // Comes before the question about the system, so an own message is "You" whatever its origin.
  if (mine) return 'You';
  return origin === 'system' ? '' : sender;
}

function lookOf({ mine, origin, kind }: ChatMessage): 'mine' | 'system' | 'theirs' {
  if (mine) return 'mine';
  // A call for help looks like a person's message even when the system delivers it.
  return origin === 'system' && kind !== 'sos' ? 'system' : 'theirs';
}

function timePlaceOf(content: BubbleContent): TimePlace {
  // A caption counts as words, so a picture with one has its time at the end of the caption, not
  // over the picture. Missing and empty text both fall back to the place for the kind. Lines that
  // run from the right end on the left, hence `leftCorner`.
  const words = 'text' in content && content.text;
  if (!words) return ways[content.kind].time;
  return chatTextDirection(words) === 'rtl' ? 'leftCorner' : 'corner';
}

/** Links, quotes and cards keep their own taps. */
function isTapOnAControl({ target }: MouseEvent): boolean {
  // `closest` also finds the control when the tap lands on an icon or a word inside it.
  return target instanceof Element && target.closest('a, button') !== null;
}
