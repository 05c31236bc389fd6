import { askTheServer, type Question } from '../../account/requests/askTheServer.ts';
import { readList, readObject } from '../../host/readers.ts';
import { orNull } from '../../messages/fields.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import {
  bodyOfSuccess,
  errorCodeOf,
  mayHaveBeenDone,
  type ServerAnswer,
} from '../../network/ServerAnswer.ts';
import { TurnedDown } from '../interruptions/TurnedDown.ts';
import { tellUntilHeard } from '../tellUntilHeard.ts';
import { ChannelInvite } from './ChannelInvite.ts';

/** The invitation as it stands now. `unreachable`: nobody knows whether the server heard the answer. */
export type AnsweredInvite = ChannelInvite | 'refused' | 'unreachable';

/** `unsure`: nobody knows whether it was sent. */
export type InviteRefusal = 'none' | 'notAllowedThere' | 'notYours' | 'failed' | 'unsure';

const refusals = new Map<string, InviteRefusal>([
  ['customer_invite_not_allowed_there', 'notAllowedThere'],
  ['customer_channel_not_yours', 'notYours'],
  ['customer_channel_join_off', 'notYours'],
]);

/** One that got lost on its way is sent again soon. */
const answerTakesAtMost = 10_000;
/** Whoever joins waits for it. */
const triesToJoinFor = 2_000;

/** Sends and answers invitations onto a channel. Nothing here throws. */
export class ChannelInvitesService {
  private readonly whose: Pick<Question, 'visit' | 'store'>;

  /** Without a visit, each request is that of the account in force. Code without a screen names its store. */
  constructor(whose: Pick<Question, 'visit' | 'store'> = {}) {
    this.whose = whose;
  }

  /** Reachable without an invitation: nothing is pending. */
  async incomingOrUnreachable(): Promise<{ invite: ChannelInvite | null; reachable: boolean }> {
    const answer = await this.ask('incoming');
    const read =
      bodyOfSuccess(answer) &&
      orNull(dataOf(answer) ?? {}, (json) => ({ invite: ChannelInvite.fromJson(json), reachable: true }));
    return read ?? { invite: null, reachable: false };
  }

  async sent(): Promise<ChannelInvite[]> {
    const listed = readList(dataOf(await this.ask('sent'))?.invitations);
    return listed.flatMap((one) => inviteFrom(one) ?? []);
  }

  async invite(
    channelId: string,
    userId: number,
  ): Promise<{ invite: ChannelInvite | null; refusal: InviteRefusal }> {
    const answer = await this.ask('send', { channel_id: channelId, user_id: userId });
    if (bodyOfSuccess(answer)?.ok === true) return { invite: inviteFrom(dataOf(answer)), refusal: 'none' };
    const otherwise = mayHaveBeenDone(answer) ? 'unsure' : 'failed';
    return { invite: null, refusal: refusals.get(errorCodeOf(answer)) ?? otherwise };
  }

  /** A server that has heard it already says so again. */
  accept(invitationId: number): Promise<AnsweredInvite> {
    const givesUpAt = performance.now() + triesToJoinFor;
    return this.insist(invitationId, 'accept', {}, () => performance.now() < givesUpAt);
  }

  /** During a visit it is told until the server hears it: the colleague waits. */
  async decline(invitationId: number, reason = ''): Promise<AnsweredInvite> {
    const { visit } = this.whose;
    const body = reason.trim() ? { reason: reason.trim() } : {};
    const invite = await this.insist(invitationId, 'decline', body, () => visit?.isOver === false);
    if (visit && typeof invite === 'object') TurnedDown.of(visit).note(ChannelInvite.whoAsks(invite));
    return invite;
  }

  private insist(id: number, word: string, body: JsonObject, isWanted: () => boolean) {
    const isHeard = (answer: AnsweredInvite) => answer !== 'unreachable';
    return tellUntilHeard({ tell: () => this.answer(id, word, body), isHeard, isWanted });
  }

  private async answer(id: number, word: string, body: JsonObject): Promise<AnsweredInvite> {
    if (id <= 0) return 'refused';
    const answer = await this.ask(`${id}/${word}`, body, answerTakesAtMost);
    return inviteFrom(dataOf(answer)) ?? (answer.kind === 'answered' ? 'refused' : 'unreachable');
  }

  private ask(path: string, body: JsonObject = {}, timeout?: number): Promise<ServerAnswer> {
    return askTheServer(`/channel-invites/${path}`, { ...this.whose, body, ...(timeout && { timeout }) });
  }
}

function dataOf(answer: ServerAnswer): JsonObject | null {
  const body = bodyOfSuccess(answer);
  return body?.ok === true ? readObject(body.data) : null;
}

const inviteFrom = (value: unknown) => orNull(value, ChannelInvite.fromJson);
