import type { FastifyInstance, FastifyRequest } from 'fastify';
import type { Capability } from '../../src/account/rights/AppPermissions.ts';
import { readInt, readObject } from '../../src/host/readers.ts';
import { whoAsks } from '../account/sessions.ts';
import { rightsOf } from '../account/signInAnswer.ts';
import { restrictionOn } from '../organisation/people.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal, type RefusalCode } from '../Refusal.ts';
import { type Conversation, conversationsOf, namedIn } from './Conversation.ts';
import type { Message } from './records.ts';

/** The body of a request. */
export type Asked = Record<string, unknown>;

/** A message with the conversation that it stands in. */
export interface Found {
  message: Message;
  conversation: Conversation;
}

/** All that a guest gets whose door lets them chat. */
const guestRights: Capability[] = ['chat_tab', 'chat_channel', 'chat_send_text'];

/** One person in the chat for the length of a request: what they see there, and what they may do. */
export class Chatter {
  readonly server: PracticeServer;
  readonly organisation: Organisation;
  readonly person: Person;
  readonly inABrowser: boolean;
  private readonly granted: Record<string, boolean | undefined>;
  private readonly belongsTo: Conversation[];

  constructor(server: PracticeServer, person: Person, inABrowser = false) {
    this.server = server;
    this.inABrowser = inABrowser;
    this.organisation = server.organisation;
    this.person = person;
    this.granted = rightsOf(this.organisation, person).app_permissions;
    this.belongsTo = conversationsOf(this.organisation, person);
  }

  may(capability: Capability): boolean {
    const { visit } = this.person;
    return visit ? visit.mayChat && guestRights.includes(capability) : this.granted[capability] === true;
  }

  need(capability: Capability): void {
    if (!this.may(capability)) throw new Refusal('customer_chat_not_allowed');
  }

  /** Those that are open to them. */
  get conversations(): Conversation[] {
    return this.belongsTo.filter((conversation) => this.isOpen(conversation));
  }

  conversation(asked: Asked): Conversation {
    const conversation = namedIn(asked, this.belongsTo);
    if (!conversation) throw new Refusal('customer_chat_not_yours');
    if (!this.isOpen(conversation)) throw new Refusal('customer_chat_menu_off');
    return conversation;
  }

  /** Oldest first, without those that they have hidden. */
  messagesIn({ key }: Conversation): Message[] {
    return this.organisation.chat.messages.filter(
      ({ conversation, hiddenFor }) => conversation === key && !hiddenFor.includes(this.person.id),
    );
  }

  /** A message of other people's conversations is refused like one that does not exist. */
  find(id: unknown): Found {
    const message = this.organisation.chat.messages.find((one) => one.id === readInt(id));
    const conversation = this.conversations.find(({ key }) => key === message?.conversation);
    if (!message || !conversation) throw new Refusal('customer_chat_message_not_found');
    return { message, conversation };
  }

  hasBlocked({ id }: Person): boolean {
    return this.organisation.chat.blocked[this.person.id]?.includes(id) ?? false;
  }

  /** What keeps them from writing there, if anything does. */
  whyNotWrite({ scope, group, peer }: Conversation): RefusalCode | undefined {
    const { person } = this;
    if (peer === 'system') return 'customer_chat_read_only';
    if (group?.announcesOnly && !group.runBy.includes(person.id)) return 'customer_chat_read_only';
    const kept = scope === 'private' ? 'private_chat' : 'channel_chat';
    const isRestricted = (one?: Person) => one && restrictionOn(one)?.restricts.includes(kept);
    if (isRestricted(person)) return 'customer_chat_restricted';
    if (isRestricted(peer)) return 'customer_chat_not_allowed';
    if (peer && (this.hasBlocked(peer) || this.organisation.chat.blocked[peer.id]?.includes(person.id))) {
      return 'customer_chat_blocked';
    }
    return undefined;
  }

  needToWrite(conversation: Conversation): void {
    const code = this.whyNotWrite(conversation);
    if (code) throw new Refusal(code);
  }

  private isOpen({ scope, peer }: Conversation): boolean {
    const { channel_chat, private_chat } = this.organisation.config.feature_flags;
    if (!this.may('chat_tab')) return false;
    if (scope === 'group' || peer === 'system') return true;
    if ((scope === 'channel' && !channel_chat) || (scope === 'private' && !private_chat)) return false;
    return this.may(`chat_${scope}`);
  }
}

/** The phone's app names itself in its user agent. */
export function chatterOf(server: PracticeServer, request: FastifyRequest): Chatter {
  const agent = request.headers['user-agent'] ?? '';
  const inABrowser = agent.startsWith('Mozilla/') && !agent.includes('CorvaneHost/');
  return new Chatter(server, whoAsks(server.organisation, request).person, inABrowser);
}

type Answer = (chatter: Chatter, asked: Asked) => object | undefined | Promise<object | undefined>;

/** Routes below `/chat`. Each answers for the session's owner with its data, or throws a refusal. */
export function chatApi(api: FastifyInstance, server: PracticeServer) {
  const handle = (answer: Answer) => async (request: FastifyRequest) => {
    const data = await answer(chatterOf(server, request), readObject(request.body) ?? {});
    return { ok: true, data: data ?? {} };
  };
  return {
    get: (path: string, answer: Answer) => void api.get(`/chat${path}`, handle(answer)),
    post: (path: string, answer: Answer) => void api.post(`/chat${path}`, handle(answer)),
  };
}
