import type { ChatEntry } from '../../messages/ChatEntry.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { GeoPoint } from '../../places/GeoPoint.ts';

/** What a bubble can ask for. One object serves a whole conversation, so that no bubble is drawn again for it. */
export interface BubbleActions {
  showQuoted(messageId: number): void;
  openPerson(userId: number): void;
  openMenu(message: ChatMessage, at: DOMRect): void;
  openPlace(message: ChatMessage, place: GeoPoint): void;
  stopSharing(message: ChatMessage): void;
  /** Its picture, video, file or voice note. */
  openMedia(message: ChatMessage): void;
  fetchVideo(message: ChatMessage): void;
  stopVideo(message: ChatMessage): void;
  /** Chooses one picture of an album, or takes it out of the choice. */
  choose(message: ChatMessage): void;
  /** A picture's time is up: the server knows what stands in its place. */
  refresh(): void;
  /** Left out, as the next, where nobody can react. */
  react?(message: ChatMessage, mark: string): void;
  showWhoReacted?(message: ChatMessage): void;
}

/** A bubble is drawn from these alone, and not again while they stay the same. */
export interface BubbleProps {
  readonly message: ChatMessage;
  /** All of them, where pictures that were sent together share the bubble. */
  readonly together?: ChatEntry['messages'];
  readonly firstOfRun: boolean;
  readonly lastOfRun: boolean;
  readonly inSystemThread: boolean;
  readonly choosing: boolean;
  /** For an album, whose pictures are chosen one by one. */
  readonly chosen?: ReadonlySet<number> | undefined;
  /** The searched words; empty without a search. */
  readonly marked: string;
  readonly isCurrentMatch: boolean;
  readonly actions: BubbleActions;
}
