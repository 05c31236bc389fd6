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
import { isTheSamePerson } from '../../channel/records/isTheSamePerson.ts';
import type { Participant } from '../../channel/records/Participant.ts';
import type { SentName } from '../../channel/records/SentName.ts';
import type { SocketRepository } from '../../channel/SocketRepository.ts';
import { ago } from '../../host/ago.ts';
import { callerOf } from '../../messages/callerOf.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { personName } from '../../messages/fields.ts';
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

/** The card that tells of somebody's last move. */
interface Move {
  readonly way: keyof typeof moves;
  readonly card: string;
  /** Where it names them as the directory does by now. */
  readonly sentence?: () => string;
}

/**
 * Tells who comes, who goes, who raises a hand and what became of others' invitations. Somebody who accepts and then
 * appears is one piece of news, and so is somebody whose connection comes and goes.
 */
export class ChannelAnnouncements {
  private readonly store: SharedPrefsStorageService;
  private readonly saidKeys = new Map<string, number>();
  private readonly lastMoves = new Map<Who, Move>();
  /** Over which connection whose hands are up, or when that broke. */
  private readonly hands = new Map<Who, string | number>();
  private lastHand = '';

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
    following.add(session.rosterForgotten.subscribe(() => this.leftTheChannel()));
    following.add(
      session.marksForgotten.subscribe(() => {
        for (const who of this.hands.keys()) this.lostSightOf(who);
      }),
    );
    following.add(DirectoryNames.instance.changes.subscribe(() => this.renewTheNames()));
    following.add(
      session.participantsUpdates.subscribe((participants) => {
        this.takeBackWhatIsNotSo(participants);
        const connections = new Set<string | number>(participants.map(({ socketId }) => socketId ?? ''));
        for (const [who, hand] of this.hands) if (!connections.has(hand)) this.lostSightOf(who);
        const { joined, left } = roster.next(participants);
        // Whoever calls for help has not left, and doesn't join: only their line breaks and returns, as the talk screen says.
        const callsForHelp = (one: Participant) =>
          session.colleaguesSos.some((call) =>
            isTheSamePerson({ userId: callerOf(call).userId, name: call.name }, one),
          );
        for (const one of joined) if (!callsForHelp(one)) this.moved(one, 'in');
        for (const one of left) if (!callsForHelp(one)) this.moved(one, 'out');
      }),
    );
    following.add(
      session.handStatusEvents.subscribe(({ message, participants }) => {
        const isOwn = message.socketId !== null && message.socketId === session.socketId;
        const whose = participants.find(({ socketId }) => socketId !== null && socketId === message.socketId);
        const userId = whose?.userId ?? null;
        if (!isOwn && !MyAccount.instance.isMe(userId)) this.handMoved(message, userId);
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
    const isOwn = [inviteeId, idAt('inviter_id')].some((userId) => MyAccount.instance.isMe(userId));
    const outcome = outcomeOf(status, data);
    // The inviter hears "joined" from the invitation watch, and need not hear it again when the colleague appears.
    if (isOwn && status === 'accepted') {
      this.isNews(`here:${inviteeId}`);
      this.hasMoved(inviteeId, 'in');
      this.lastMoves.set(inviteeId, { way: 'in', card: `invite-outcome-${id}` });
    }
    if (id < 1 || isOwn || !outcome) return;
    if (outcome.saidAs && inviteeId > 0 && !this.isNews(`${outcome.saidAs}:${inviteeId}`)) return;
    if (!InviteOutcomeSaid.firstTime(id, status, this.store)) return;
    const card = `channel-invite-${id}-${status}`;
    if (status === 'accepted') {
      this.hasMoved(inviteeId, 'in');
      this.lastMoves.set(inviteeId, { way: 'in', card });
    }
    toasts.info(outcome.text, { icon: outcome.icon, priority: 'passing', dedupeKey: card });
  }

  private moved({ userId, name, socketId }: Participant, way: keyof typeof moves): void {
    // The service names only their other devices. This one is still here.
    if (MyAccount.instance.isMe(userId)) return;
    const { saidAs, words, icon } = moves[way];
    const sentence = () => `${DirectoryNames.instance.label(userId, name)} ${words}`;
    const who = whoIs(userId, name);
    const card = `presence:${way}:${socketId}`;
    this.hasMoved(who, way);
    if (!this.isNews(`${saidAs}:${who}`)) return;
    this.lastMoves.set(who, { way, card, sentence });
    AudioPlayerHelper.playChannelPresence();
    toasts.info(sentence(), { icon, priority: 'passing', dedupeKey: card });
  }

  /** Over a break of this person's own connection, others move without a word. */
  private takeBackWhatIsNotSo(participants: readonly Participant[]): void {
    if (this.lastMoves.size === 0) return;
    const here = new Set(participants.map(({ userId, name }) => whoIs(userId, name)));
    for (const [who, { sentence }] of this.lastMoves) {
      if (here.has(who)) this.hasMoved(who, 'in');
      // Somebody who has accepted an invitation is still on their way.
      else if (sentence) this.hasMoved(who, 'out');
    }
  }

  /** The card of the move before is true no longer, also where nothing is said of this one. */
  private hasMoved(who: Who, way: keyof typeof moves): void {
    const before = this.lastMoves.get(who);
    // Somebody who accepts an invitation and then appears has moved once.
    if (!before || before.way === way) return;
    toasts.takeBack(before.card);
    this.lastMoves.delete(who);
  }

  private handMoved({ name, socketId, status }: HandStatusMessage, userId: number | null): void {
    const who = whoIs(userId, name);
    const card = `hand:${socketId || who}`;
    if (!status) {
      this.hands.delete(who);
      toasts.takeBack(card);
      return;
    }
    const before = this.hands.get(who) ?? Number.NEGATIVE_INFINITY;
    this.hands.set(who, socketId ?? '');
    if (typeof before === 'string' || ago(before) < quietFor) return;
    AudioPlayerHelper.playHandRaised();
    const label = DirectoryNames.instance.label(userId, name);
    // The talk screen names everybody whose hand is up.
    toasts.takeBack(this.lastHand);
    this.lastHand = card;
    toasts.info(`${label} raised their hand`, { icon: BackHand, priority: 'passing', dedupeKey: card });
  }

  /** Whoever waits to be heard goes on waiting over a break, and raises their hand again by themselves. */
  private lostSightOf(who: Who): void {
    if (typeof this.hands.get(who) === 'string') this.hands.set(who, Date.now());
  }

  /** What happened there is no news where they are now. */
  private leftTheChannel(): void {
    for (const { card } of this.lastMoves.values()) toasts.takeBack(card);
    toasts.takeBack(this.lastHand);
    this.lastMoves.clear();
    this.hands.clear();
  }

  /** Most newcomers are named by the directory only after they have come. */
  private renewTheNames(): void {
    for (const { card, sentence } of this.lastMoves.values()) if (sentence) toasts.reword(card, sentence);
  }

  /** True once, and again after a while. */
  private isNews(key: string): boolean {
    for (const [said, at] of this.saidKeys) if (ago(at) > quietFor) this.saidKeys.delete(said);
    if (this.saidKeys.has(key)) return false;
    this.saidKeys.set(key, Date.now());
    return true;
  }
}

/** Over whichever connection. */
type Who = number | string;

const whoIs = (userId: number | null, name: SentName | null): Who =>
  userId || DirectoryNames.instance.label(null, name).toLowerCase();

function outcomeOf(
  status: string,
  data: JsonObject,
): { text: string; icon: AppToastIcon; saidAs?: string } | null {
  const textAt = (key: string) => textForm(data[key]).trim();
  const nameOf = (who: 'invitee' | 'inviter') =>
    textAt(`${who}_name`) && personName(data[`${who}_name`], parseInteger(textAt(`${who}_id`)));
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
