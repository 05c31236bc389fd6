import LockIcon from '~icons/material-symbols/lock-outline';
import PersonIcon from '~icons/material-symbols/person-rounded';
import WarningIcon from '~icons/material-symbols/warning-rounded';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { whyAFeatureIsRefused } from '../../account/rights/whyAFeatureIsRefused.ts';
import { SessionKeeper } from '../../account/session/SessionKeeper.ts';
import { ActiveCallGuard } from '../../calls/ActiveCallGuard.ts';
import { OneVoicePath } from '../../calls/OneVoicePath.ts';
import { OngoingCall } from '../../calls/OngoingCall.ts';
import { activeChannel } from '../../channel/activeChannel.ts';
import type { SocketState } from '../../channel/bloc/SocketBloc.ts';
import { lostChannel } from '../../channel/list/lostChannel.ts';
import { sayToWhoeverDoesNotLook } from '../../channel/sayOutLoud.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { pause } from '../../network/pause.ts';
import { quietly } from '../../network/quietly.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { AudioModeReset } from '../AudioModeReset.ts';
import { mayUseTheMicrophone } from '../mayUseTheMicrophone.ts';
import { isOnlySlow } from './isOnlySlow.ts';
import type { TunedChannel } from './TunedChannel.ts';

const joinTakesAtMost = 12_000;
const rightsTakeAtMost = 5_000;
/** The service must have noticed that the old connection is gone. */
const switchTakes = 900;

/** From the moment when somebody sets out for a channel until they are on it, or it has come to nothing. */
interface Way {
  readonly leavesAnother: boolean;
  /** They were on a channel, and are to be on one again. */
  readonly isBack: boolean;
  /** What to join as soon as there is a connection, once the session has been asked for one. */
  join?: { readonly room: string; readonly name: string; readonly timeout: ReturnType<typeof setTimeout> };
}

/** Onto the channel that the dial stands on. */
export class WayToAChannel {
  private readonly tuned: TunedChannel;
  /** Only the latest leads anywhere. */
  private way: Way | null = null;

  constructor(tuned: TunedChannel) {
    this.tuned = tuned;
  }

  get isUnderWay(): boolean {
    return this.way !== null;
  }

  /** From wherever they are. `isBack` for somebody who has lost their channel. */
  async setOut({ isBack = false } = {}): Promise<void> {
    if (this.tuned.following.closed) return;
    const { session } = this.tuned.services;
    const leavesAnother = session.channelLink.value !== 'notOnAChannel';
    const way: Way = { leavesAnother, isBack };
    this.take(way);
    if (leavesAnother) {
      session.closeSocketForSwitch({ isTheirWish: !isBack });
      await pause(switchTakes);
    }
    if (way !== this.way || (await this.join(way)) || way !== this.way) return;
    if (leavesAnother) this.end();
    else this.take(null);
  }

  /** Off any channel. A channel that they had lost before stays so: this was not their wish. */
  end(): void {
    const lost = lostChannel().value;
    this.take(null);
    this.tuned.services.session.leave();
    lostChannel().next(lost);
  }

  /** Nothing here would go on with it. For a call for help the session does so by itself. */
  close(): void {
    const { way } = this;
    const { session } = this.tuned.services;
    if (way?.join && OwnSos.isUnderWay(session.ownSos.value)) {
      this.take(null);
      session.lookForTheChannel();
    } else if (way) this.end();
  }

  hear(state: SocketState): void {
    const { way, tuned } = this;
    const join = way?.join;
    switch (state.kind) {
      case 'SocketConnected':
        if (join) tuned.services.session.joinChannel(join.room, join.name);
        break;
      case 'SocketJoinedRoom': {
        if (join) this.take(null);
        // The join may have come from a page that lies over this one.
        const channel = tuned.find({ id: activeChannel(tuned.services.store) });
        if (channel) tuned.select(channel);
        OneVoicePath.instance.takeBackTheOffer();
        break;
      }
      case 'SocketReconnecting':
        if (join && this.mustGetThere(way)) this.take(null);
        break;
      case 'SocketError':
        if (join) this.giveUp(state.message);
        break;
      case 'LeaveState':
        // By the phone's notice, for example. A way that the session doesn't know of yet goes on.
        if (join || way?.leavesAnother) this.take(null);
        void AudioModeReset.reset();
        break;
    }
    this.showTheLink();
  }

  showTheLink(): void {
    const { state, channelLink } = this.tuned.services.session;
    // A channel that the phone has kept is looked for without end, so the person must be able to leave it.
    const isKept =
      channelLink.value === 'connecting' && state.value.kind === 'SocketJoinedRoom' && !state.value.joined;
    const link = this.way ? 'connecting' : isKept ? 'reconnecting' : channelLink.value;
    if (link !== this.tuned.state.value.link) this.tuned.change({ link });
  }

  private take(way: Way | null): void {
    clearTimeout(this.way?.join?.timeout);
    this.way = way;
    this.showTheLink();
  }

  /**
   * Whoever was on a channel, or calls for help, is brought there as after a break, however long it takes. Others are told
   * that it didn't work, and try again when they like.
   */
  private mustGetThere({ leavesAnother, isBack }: Way): boolean {
    return leavesAnother || isBack || OwnSos.isUnderWay(this.tuned.services.session.ownSos.value);
  }

  /** False when something keeps the person from it; they have been told. */
  private async join(way: Way): Promise<boolean> {
    const { tuned } = this;
    const isWanted = () => way === this.way;
    const { store, session, remote, permissions } = tuned.services;
    if (!tuned.name) return tuned.refuse(t('ptt.chooseChannel'), WarningIcon);
    const mayTalk = () => {
      const policy = CustomerFeaturePolicySnapshot.fromPrefs(store);
      return (OwnSos.isUnderWay(session.ownSos.value) ? policy.forHelp : policy).decision('webrtcPtt');
    };
    // Whoever comes back after weeks is not refused for what the app has only yet to hear again.
    if (!mayTalk().allowed) await quietly(() => SessionKeeper.instance.refreshPolicy(), rightsTakeAtMost);
    if (!isWanted()) return false;
    const decision = mayTalk();
    if (!decision.allowed) return tuned.refuse(whyAFeatureIsRefused('webrtcPtt', decision), LockIcon);
    if (!(await this.mayTakeTheVoiceFromACall()) || !isWanted()) return false;

    if (!(await mayUseTheMicrophone({ refused: 'permission.microphoneConnect', isWanted, permissions }))) {
      void remote.reportConnectAction('voice', 'denied', { reasonCode: 'mic_permission' });
      return false;
    }
    if (!isWanted()) return false;
    const name = tuned.stored('display_name');
    if (!name) return tuned.refuse(t('ptt.chooseProfileName'), PersonIcon);
    const channel = tuned.entity;
    const room = channel && ChannelEntity.pttChannelId(channel);
    if (!room) return tuned.refuse(t('ptt.channelDenied'), LockIcon);

    tuned.select(channel);
    // Else the session would take itself for joined.
    await quietly(() => store.removeKey('room_name'));
    await quietly(() => store.removeKey('socket_id'));
    if (!isWanted()) return false;
    way.join = { room, name, timeout: setTimeout(() => this.takesTooLong(way), joinTakesAtMost) };
    session.connectSocket({ mustGetThere: () => this.mustGetThere(way) });
    return true;
  }

  private async mayTakeTheVoiceFromACall(): Promise<boolean> {
    if (ActiveCallGuard.instance.canStartCall) return true;
    if (!(await this.tuned.services.questions.endTheCall(this.tuned.name || t('ptt.aChannel')))) return false;
    OneVoicePath.instance.forgetTheChannelLeft();
    await OngoingCall.instance.hangUp();
    return true;
  }

  private takesTooLong(way: Way): void {
    const { session } = this.tuned.services;
    if (isOnlySlow(session) || this.mustGetThere(way)) {
      this.take(null);
      session.lookForTheChannel();
    } else this.giveUp(t('ptt.notJoined'));
  }

  private giveUp(why: string): void {
    this.end();
    AppNotifications.instance.error(why);
    sayToWhoeverDoesNotLook(why);
  }
}
