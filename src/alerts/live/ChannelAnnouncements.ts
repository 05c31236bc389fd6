import { merge, Subscription } from 'rxjs';
import BackHand from '~icons/material-symbols/back-hand-outline-rounded';
import Login from '~icons/material-symbols/login-rounded';
import Logout from '~icons/material-symbols/logout-rounded';
import PersonAdd from '~icons/material-symbols/person-add-outline-rounded';
import PersonOff from '~icons/material-symbols/person-off-outline-rounded';
import Schedule from '~icons/material-symbols/schedule-outline-rounded';
import Sensors from '~icons/material-symbols/sensors-rounded';
import { MyAccount } from '../../account/profile/MyAccount.ts';
import { InviteOutcomeSaid } from '../../calls/invites/InviteOutcomeSaid.ts';
import type { HandStatusMessage } from '../../channel/records/HandStatusMessage.ts';
import type { Participant } from '../../channel/records/Participant.ts';
import type { SocketRepository } from '../../channel/SocketRepository.ts';
import { ago } from '../../host/ago.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { type JsonObject, parseInteger, textForm } from '../../network/contractReaders.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AppNotifications, type AppToastIcon } from '../../ui/toasts/AppNotifications.ts';
import { WhoIsOnTheChannel } from './WhoIsOnTheChannel.ts';

const quietFor = 120_000;
const toasts = AppNotifications.instance;

const moves = {
  in: { saidAs: 'here', words: 'joined the channel', icon: Login },
  out: { saidAs: 'gone', words: 'left the channel', icon: Logout },
};

/**
 * Tells who comes, who goes, who raises a hand and what became of others' invitations. Somebody who accepts and then
 * appears is one piece of news, and so is somebody whose connection comes and goes.
 */
export class ChannelAnnouncements {
  private readonly store: SharedPrefsStorageService;
  private readonly saidKeys = new Map<string, number>();

  constructor(store: SharedPrefsStorageService) {
    this.store = store;
  }

  follow(session: SocketRepository): Subscription {
    const roster = new WhoIsOnTheChannel();
    const following = new Subscription();
    // A join names those who are there right after `marksForgotten`, and well before `joinedRoom`.
    following.add(
      merge(session.marksForgotten, session.rosterForgotten).subscribe(() => roster.startAgain()),
    );
    following.add(
      session.participantsUpdates.subscribe((participants) => {
        const { joined, left } = roster.next(participants);
        for (const one of joined) this.moved(one, 'in');
        for (const one of left) this.moved(one, 'out');
      }),
    );
    following.add(
      session.handStatusEvents.subscribe(({ message, participants }) => {
        const isOwn = message.socketId !== null && message.socketId === session.socketId;
        const whose = participants.find(({ socketId }) => socketId !== null && socketId === message.socketId);
        if (message.status && !isOwn) handWasRaised(message, whose?.userId ?? null);
      }),
    );
    return following;
  }

  /** The person has asked this colleague themselves: that others do so too is no news. */
  asked(userId: number): void {
    this.isNews(`asked:${userId}`);
  }

  invitationMoved(data: JsonObject): void {
    const idAt = (key: string) => parseInteger(textForm(data[key])) ?? 0;
    const [id, inviteeId, status] = [idAt('invitation_id'), idAt('invitee_id'), textForm(data.status)];
    const me = MyAccount.instance.standing.value.userId;
    const isOwn = me >= 1 && (me === inviteeId || me === idAt('inviter_id'));
    const outcome = outcomeOf(status, data);
    // The inviter hears "joined" from the invitation watch, and need not hear it again when the colleague appears.
    if (isOwn && status === 'accepted') this.isNews(`here:${inviteeId}`);
    if (id < 1 || isOwn || !outcome) return;
    if (outcome.saidAs && inviteeId > 0 && !this.isNews(`${outcome.saidAs}:${inviteeId}`)) return;
    if (!InviteOutcomeSaid.firstTime(id, status, this.store)) return;
    toasts.info(outcome.text, { icon: outcome.icon, dedupeKey: `channel-invite-${id}-${status}` });
  }

  private moved({ userId, name, socketId }: Participant, way: keyof typeof moves): void {
    const { saidAs, words, icon } = moves[way];
    const label = DirectoryNames.instance.label(userId, name);
    if (!this.isNews(`${saidAs}:${userId || label.toLowerCase()}`)) return;
    AudioPlayerHelper.playChannelPresence();
    toasts.info(`${label} ${words}`, { icon, priority: 'low', dedupeKey: `presence:${way}:${socketId}` });
  }

  /** True once, and again after a while. */
  private isNews(key: string): boolean {
    for (const [said, at] of this.saidKeys) if (ago(at) > quietFor) this.saidKeys.delete(said);
    if (this.saidKeys.has(key)) return false;
    this.saidKeys.set(key, Date.now());
    return true;
  }
}

function handWasRaised({ name, socketId }: HandStatusMessage, userId: number | null): void {
  const who = DirectoryNames.instance.label(userId, name);
  AudioPlayerHelper.playHandRaised();
  toasts.info(`${who} raised their hand`, { icon: BackHand, dedupeKey: `hand:${socketId || who}` });
}

function outcomeOf(
  status: string,
  data: JsonObject,
): { text: string; icon: AppToastIcon; saidAs?: string } | null {
  const textAt = (key: string) => textForm(data[key]).trim();
  const nameOf = (who: 'invitee' | 'inviter') =>
    DirectoryNames.instance.withRole(parseInteger(textAt(`${who}_id`)), textAt(`${who}_name`));
  const [invitee, inviter, reason] = [nameOf('invitee'), nameOf('inviter'), textAt('decline_reason')];
  if (!invitee) return null;
  switch (status) {
    case 'pending': {
      const text = inviter ? `${inviter} asked ${invitee} to join` : `${invitee} has been asked to join`;
      return { text, icon: PersonAdd, saidAs: 'asked' };
    }
    case 'accepted':
      return { text: `${invitee} joined the channel`, icon: Sensors, saidAs: 'here' };
    case 'declined':
      return { text: `${invitee} said no${reason ? `: ${reason}` : ' to the invitation'}`, icon: PersonOff };
    case 'expired':
      return { text: `${invitee} didn't answer. They can be asked again.`, icon: Schedule };
    default:
      return null;
  }
}
