import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { isTheWayInClosed } from '../../channel/isTheWayInClosed.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { agreeToEndTheCall } from '../agreeToEndTheCall.ts';
import { askToEndTheCall } from '../askToEndTheCall.ts';
import { anSosKeepsThemHere } from './anSosKeepsThemHere.ts';
import { ChannelInvitesService } from './ChannelInvitesService.ts';
import { InvitePress } from './InvitePress.ts';
import { JoinUnderWay } from './JoinUnderWay.ts';
import { pendingChannelJoin } from './pendingChannelJoin.ts';
import { sayWhyNotJoined } from './sayWhyNotJoined.ts';

type Invitation = Omit<InvitePress, 'action'>;
type Outcome = 'taken' | 'ended' | 'unreachable';

/** Their "yes" to an invitation, on its page or its notification. Where no answer came, it can be told once more. */
export class TheirJoin {
  pressedAt = 0;
  readonly invitationId: number;
  private readonly visit: AccountVisit;
  /** The channel's name, as they have read it. */
  private readonly channel: string;
  private channelId: string;
  /** Ends the call that they are in, once they have agreed. About a later call they are asked on the way to the channel. */
  private endTheCall: (() => void) | null = null;
  private choices = 0;

  constructor(visit: AccountVisit, { invitationId, channelId }: Invitation, channel: string) {
    this.visit = visit;
    this.invitationId = invitationId;
    this.channelId = channelId;
    this.channel = channel;
  }

  /** They have chosen a channel themselves since, and must not be taken from it. */
  get isOvertaken(): boolean {
    return this.choices !== getIt.get(SocketBloc).choices;
  }

  /** Called with each press of "Join". False if they stay where they are: then the server is not told that they come. */
  async begin(): Promise<boolean> {
    if (anSosKeepsThemHere() || isTheWayInClosed(prefs())) return false;
    this.choices = getIt.get(SocketBloc).choices;
    this.endTheCall ??= await agreeToEndTheCall(this.channel, askToEndTheCall);
    if (!this.endTheCall || this.visit.isOver || this.isOvertaken) return false;
    this.pressedAt = Date.now();
    return true;
  }

  async tell(): Promise<Outcome> {
    const { visit, invitationId, channelId } = this;
    JoinUnderWay.begins(visit, { invitationId, channelId });
    const answer = await new ChannelInvitesService({ visit }).accept(invitationId);
    if (answer === 'unreachable') return answer;
    if (answer === 'refused' || answer.status !== 'accepted') return 'ended';
    this.channelId = answer.channelId || this.channelId;
    await InvitePress.isHeard({ action: 'invite-join', invitationId }, prefs());
    return 'taken';
  }

  /** Takes them to the channel, or says why not. */
  actOn(outcome: Outcome): void {
    if (this.visit.isOver) return;
    if (outcome !== 'taken') sayWhyNotJoined(this.visit, outcome);
    else if (!this.isOvertaken) {
      pendingChannelJoin.next({ id: this.channelId, endTheCall: this.endTheCall });
    }
  }
}
