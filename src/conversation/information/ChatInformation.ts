/*
 * Holds what is known about one conversation in a single subject, from which a page can draw at
 * any moment. askWhatItIs and load each send a request through the chat service and merge the
 * answer into the state, so they can run side by side. A member or media request without a result
 * leaves the earlier lists as they are. withCount turns the same state into the label of a
 * heading.
 */
import { BehaviorSubject } from 'rxjs';
import { PersonPictureStore } from '../../account/pictures/PersonPictureStore.ts';
import type { ChatGroupMember } from '../../chat/ChatGroup.ts';
import { valueOrNull } from '../../chat/ChatResult.ts';
import type { CustomerChatService } from '../../chat/CustomerChatService.ts';
import type { SharedKind } from '../../chat/requests/searching.ts';
import { type ChatAbout, countOf } from '../../messages/ChatAbout.ts';
import type { ChatMessage } from '../../messages/ChatMessage.ts';
import type { ConversationId } from '../../messages/ConversationId.ts';
import { newestFirst } from '../../messages/newestFirst.ts';
import { type Heading, headingLabels } from './headings.ts';

export interface InformationState {
  readonly about: ChatAbout | null;
  /**
   * Null until a member list has arrived, which is not the same as an empty list.
   */
  readonly members: readonly ChatGroupMember[] | null;
  /** A heading that was never answered is missing. */
  readonly shared: Partial<Record<SharedKind, readonly ChatMessage[]>>;
  /**
   * The headings with a request under way, each at most once, since load turns a second call away.
   */
  readonly loading: readonly Heading[];
}

/** What a conversation is, who is in it and what was shared there. What is known stays when a request fails. */
export class ChatInformation {
  readonly state = new BehaviorSubject<InformationState>({
    about: null,
    members: null,
    shared: {},
    loading: [],
  });
  private readonly chat: CustomerChatService;
  private readonly conversation: ConversationId;

  constructor(chat: CustomerChatService, conversation: ConversationId) {
    this.chat = chat;
    this.conversation = conversation;
  }

  async askWhatItIs(): Promise<void> {
    if (this.conversation.scope === 'private') return;
    this.update({ about: valueOrNull(await this.chat.chatAbout(this.conversation)) });
  }

  /** Each time that a heading is shown. */
  async load(heading: Heading): Promise<void> {
    const { loading } = this.state.value;
    // The second caller returns at once and does not wait for the answer to the first.
    if (loading.includes(heading)) return;
    this.update({ loading: [...loading, heading] });
    await (heading === 'people' ? this.loadMembers() : this.loadShared(heading));
    // Read afresh after the wait: other headings may have started or ended meanwhile, and the copy
    // taken above would undo that.
    this.update({ loading: this.state.value.loading.filter((other) => other !== heading) });
  }

  private async loadMembers(): Promise<void> {
    const members = valueOrNull(await this.chat.chatGroup(this.conversation))?.members;
    if (!members) return;
    for (const { personId, pictureVersion } of members) {
      // A version of 12 is passed on as 12000; a member whose version is 0 is passed over.
      if (pictureVersion > 0) PersonPictureStore.instance.movedTo(personId, pictureVersion * 1000);
    }
    this.update({ members });
  }

  private async loadShared(kind: SharedKind): Promise<void> {
    const messages = valueOrNull(await this.chat.sharedMedia(this.conversation, kind));
    // The map is spread only once the answer is in, so a kind that arrived during the wait is kept
    // and just this one is replaced.
    if (messages) this.update({ shared: { ...this.state.value.shared, [kind]: newestFirst(messages) } });
  }

  private update(change: Partial<InformationState>): void {
    // A new object each time, so that whoever compares states by identity sees the change.
    this.state.next({ ...this.state.value, ...change });
  }
}

/** "Pictures 3"; the bare label without a count. */
export function withCount(heading: Heading, { about, members }: InformationState): string {
  // The loaded list goes before the server's number: with 1 member loaded and 5 named, the count
  // is 1.
  const count = heading === 'people' ? (members?.length ?? about?.people) : about && countOf(about, heading);
  // Zero is treated like a missing count, so the label is "Voice" and not "Voice 0".
  return count ? `${headingLabels[heading]} ${count}` : headingLabels[heading];
}
