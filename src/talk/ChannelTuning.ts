import { type BehaviorSubject, merge, skip } from 'rxjs';
import LockIcon from '~icons/material-symbols/lock-outline';
import WarningIcon from '~icons/material-symbols/warning-rounded';
import { ChannelEntity } from '../account/channels/ChannelEntity.ts';
import type { AccountRepositoryException } from '../account/contract/AccountRepositoryException.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { anSosKeepsThemHere } from '../calls/invites/anSosKeepsThemHere.ts';
import { JoinUnderWay } from '../calls/invites/JoinUnderWay.ts';
import { type ChannelJoin, pendingChannelJoin } from '../calls/invites/pendingChannelJoin.ts';
import { OneVoicePath, type TalkChannelHooks } from '../calls/OneVoicePath.ts';
import { isTheWayInClosed } from '../channel/isTheWayInClosed.ts';
import { joinedChannelId } from '../channel/joinedChannelId.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { AudioPlayerHelper } from '../ui/sounds/AudioPlayerHelper.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { TheirChannel } from './tuning/TheirChannel.ts';
import { TunedChannel, type TuningServices } from './tuning/TunedChannel.ts';
import { TuningState } from './tuning/TuningState.ts';
import { WayToAChannel } from './tuning/WayToAChannel.ts';

/**
 * The channel that the dial of the talk screen stands on. Here is what the person does about it: `WayToAChannel` leads
 * them there, and `TheirChannel` keeps what they have chosen, and does what the app does by itself.
 */
export class ChannelTuning {
  readonly state: BehaviorSubject<TuningState>;

  private readonly tuned: TunedChannel;
  private readonly way: WayToAChannel;
  private readonly theirs: TheirChannel;

  constructor(services: TuningServices) {
    this.tuned = new TunedChannel(services);
    this.state = this.tuned.state;
    this.way = new WayToAChannel(this.tuned);
    this.theirs = new TheirChannel(this.tuned, this.way);
  }

  /** Until the account's visit is over, whatever is on the screen. */
  async open(): Promise<void> {
    const { way, theirs, tuned } = this;
    const { following } = tuned;
    const { list, session } = tuned.services;
    following.add(
      session.state.pipe(skip(1)).subscribe((state) => {
        way.hear(state);
        theirs.hear(state);
      }),
    );
    following.add(session.channelLink.subscribe(() => way.showTheLink()));
    theirs.follow();
    following.add(merge(pendingChannelJoin, list.state).subscribe(() => this.takeUpTheInvitation()));
    OneVoicePath.instance.hooks = this.hooksForCalls();
    following.add(() => {
      OneVoicePath.instance.hooks = null;
    });
    await theirs.takeUpTheStored();
  }

  close(): void {
    this.tuned.following.unsubscribe();
  }

  /** Joins the channel with this id, or else the one that the dial stands on. */
  async connect(id?: string): Promise<void> {
    if (isTheWayInClosed(this.tuned.services.store)) return;
    if (this.state.value.link === 'connecting') return;
    const channel = (id && this.tuned.find({ id })) || this.tuned.entity;
    if (this.theirs.goOnElsewhere(channel)) return;
    if (channel) this.tuned.select(channel);
    await this.theirs.setOut();
  }

  disconnect(): void {
    this.way.end({ isTheirWish: true });
  }

  /** Whoever goes on as somebody else comes back to this account without a channel. */
  makeWay(): void {
    this.theirs.giveUp();
  }

  /** The service lets them onto their channel no more. */
  isRefused(refusal: AccountRepositoryException): void {
    this.theirs.isRefused(refusal);
  }

  /** The service doesn't let them on for now, and they call for help. */
  isKeptOut(): void {
    this.theirs.isKeptOut();
  }

  /** The dial came to rest on a channel. False when the person stays where they are. */
  async switchTo(channel: ChannelEntity): Promise<boolean> {
    const id = ChannelEntity.pttChannelId(channel);
    if (!id) return this.tuned.refuse(t('ptt.channelDenied'), LockIcon);
    if (id === this.state.value.selectedId) return true;
    // Who is on a channel is asked whether they want to leave it.
    const isAskedLater = TuningState.isJoined(this.state.value);
    if (!isAskedLater && !(await this.tuned.services.questions.switchTo(channel.name))) return false;
    return this.pick(id);
  }

  /** Somebody chose a channel: by its id, since two may have one name. False when they stay where they are. */
  async pick(id: string): Promise<boolean> {
    const { tuned } = this;
    const channel = this.state.value.channels.find((one) => one.serverChannelId === id);
    if (!channel || tuned.following.closed) return false;
    if (!ChannelEntity.canJoinForPtt(channel)) return tuned.refuse(t('ptt.channelDenied'), LockIcon);

    const isChange = id !== this.state.value.selectedId;
    // The channel may be gone by the time they have answered, and they want the other one all the same.
    const joins = this.state.value.link !== 'notOnAChannel';
    if (isChange && TuningState.isJoined(this.state.value)) {
      const { leaveTheChannel } = tuned.services.questions;
      const mayLeave = await leaveTheChannel(tuned.name || t('ptt.thisChannel'), channel.name);
      if (!mayLeave || tuned.following.closed) return false;
    }
    tuned.select(channel);
    if (!isChange) return true;
    AudioPlayerHelper.playChannelChg();
    if (joins) void this.theirs.setOut();
    else {
      this.theirs.giveUp();
      // During a call, they were promised the one that they had left for it.
      if (ActiveCallGuard.instance.canStartCall) OneVoicePath.instance.forgetTheChannelLeft();
    }
    return true;
  }

  /** They ask the session, since another page may have joined the channel. One that is still being joined counts too. */
  private hooksForCalls(): TalkChannelHooks {
    const { session, store } = this.tuned.services;
    return {
      isOnAChannel: () => this.way.takesTheVoice || session.channelLink.value !== 'notOnAChannel',
      channelName: () => this.tuned.name,
      channelId: () => this.state.value.selectedId || joinedChannelId(store),
      joinTheChannel: (id) => this.connect(id),
      leaveTheChannel: (how) => (how?.forACall ? this.theirs.leaveForACall() : this.disconnect()),
      comeBackTo: (left) => this.theirs.comeBackTo(left),
      goBackTo: (left) => this.theirs.goBackTo(left),
      nobodyAnswers: (left) => this.theirs.nobodyAnswers(left),
      giveUpTheChannel: () => {
        this.theirs.giveUp();
        // The app may be on the way there by itself. Whoever calls for help by then has to get there.
        const isInVain = this.way.isLed && !OwnSos.isUnderWay(session.ownSos.value);
        if (isInVain) this.way.end({ isTheirWish: false });
      },
    };
  }

  private takeUpTheInvitation(): void {
    const join = pendingChannelJoin.value;
    const { channels, isLoading } = this.state.value;
    if (!join || isLoading || channels.length === 0) return;
    pendingChannelJoin.next(null);
    void this.joinAsInvited(join).finally(() => JoinUnderWay.isSettled(AccountVisit.current.value));
  }

  private async joinAsInvited({ id, endTheCall }: ChannelJoin): Promise<void> {
    const { channels, link } = this.state.value;
    const channel = channels.find((one) => ChannelEntity.pttChannelId(one) === id);
    if (!channel) return void this.tuned.refuse(t('ptt.notOnYourList'), WarningIcon);
    if (link !== 'notOnAChannel' && joinedChannelId(this.tuned.services.store) === id) {
      // The app may be on the way there by itself.
      if (link !== 'onTheChannel') return;
      return void this.tuned.refuse(t('ptt.alreadyOn', { channel: channel.name }), WarningIcon);
    }
    // They may have called for help since they said yes, or lost the right.
    if (link !== 'notOnAChannel' && anSosKeepsThemHere()) return;
    if (isTheWayInClosed(this.tuned.services.store)) return;
    endTheCall?.();
    this.tuned.select(channel);
    await this.theirs.setOut();
  }
}
