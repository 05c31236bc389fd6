import { defer, filter, firstValueFrom, map, merge } from 'rxjs';
import LockIcon from '~icons/material-symbols/lock-outline';
import PersonIcon from '~icons/material-symbols/person-rounded';
import WarningIcon from '~icons/material-symbols/warning-rounded';
import { ChannelEntity } from '../../account/channels/ChannelEntity.ts';
import { CustomerFeaturePolicySnapshot } from '../../account/rights/CustomerFeaturePolicySnapshot.ts';
import { whyAFeatureIsRefused } from '../../account/rights/whyAFeatureIsRefused.ts';
import { SessionKeeper } from '../../account/session/SessionKeeper.ts';
import { OneVoicePath } from '../../calls/OneVoicePath.ts';
import type { SocketState } from '../../channel/bloc/SocketBloc.ts';
import { sayToWhoeverDoesNotLook } from '../../channel/sayOutLoud.ts';
import { OwnSos } from '../../channel/sos/OwnSos.ts';
import { hasWebRtc } from '../../channel/sound/hasWebRtc.ts';
import { quietly } from '../../network/quietly.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { AudioModeReset } from '../AudioModeReset.ts';
import { mayTakeTheVoiceFromACall } from '../mayTakeTheVoiceFromACall.ts';
import { mayUseTheMicrophone } from '../mayUseTheMicrophone.ts';
import { isOnlySlow } from './isOnlySlow.ts';
import type { TunedChannel } from './TunedChannel.ts';

/** An admission that got lost is asked for again before that: see `admissionTakesAtMost`. */
const joinTakesAtMost = 12_000;
const rightsTakeAtMost = 5_000;
const notJoined = 'not-joined';

/** From the moment when somebody sets out for a channel until they are on it, or it has come to nothing. */
interface Way {
  /** The app has set out with them. */
  readonly isLed: boolean;
  readonly leavesAnother: boolean;
  /** They are asked whether their call may end for it. */
  isAskedAbout: boolean;
  /** The checks are done, and the session is on its way. */
  isPassed: boolean;
  /** The session looks for the channel as after a break, however long it takes. */
  isLong: boolean;
  timeout?: ReturnType<typeof setTimeout>;
}

/** Onto the channel that the dial stands on. */
export class WayToAChannel {
  private readonly tuned: TunedChannel;
  /** Only the latest leads anywhere. */
  private way: Way | null = null;

  constructor(tuned: TunedChannel) {
    this.tuned = tuned;
    tuned.following.add(() => this.take(null));
  }

  get isUnderWay(): boolean {
    return this.way !== null;
  }

  /** The app has set out with them, and they are not there yet. */
  get isLed(): boolean {
    return this.way?.isLed ?? false;
  }

  /**
   * Whoever was on a channel, or calls for help, is brought there as after a break, however long it takes. Others are told
   * that it didn't work, and try again when they like.
   */
  get isOnlyATry(): boolean {
    const { way } = this;
    if (!way || way.isLed || way.leavesAnother) return false;
    return !OwnSos.isUnderWay(this.tuned.services.session.ownSos.value);
  }

  /**
   * Whether a call finds them on a channel already. Not while they are asked whether their call may end for it: until they
   * agree, that call keeps the voice.
   */
  get takesTheVoice(): boolean {
    return this.way !== null && !this.way.isAskedAbout;
  }

  /** They are still where they were. */
  get isBeingChecked(): boolean {
    return this.way !== null && !this.way.isPassed;
  }

  /** From wherever they are. False where something keeps them from it: they have been told, and stay where they were. */
  async setOut({ isLed }: { isLed: boolean }): Promise<boolean> {
    const { tuned } = this;
    if (tuned.following.closed) return true;
    const { session } = tuned.services;
    const leavesAnother = session.channelLink.value !== 'notOnAChannel';
    const way: Way = { isLed, leavesAnother, isAskedAbout: false, isPassed: false, isLong: false };
    this.take(way);
    const to = await this.check(way);
    if (way !== this.way) return true;
    if (!to) {
      this.take(null);
      tuned.showWhereTheyAre();
      return false;
    }
    way.isPassed = true;
    way.timeout = setTimeout(() => this.takesTooLong(way), joinTakesAtMost);
    session.goTo(to.room, to.name, { isTheirWish: !isLed });
    return true;
  }

  /** Off any channel. Whoever leaves it for a call is still asked whether that may end for their way. */
  end(how: { isTheirWish: boolean }): void {
    if (how.isTheirWish || !this.way?.isAskedAbout) this.take(null);
    this.tuned.services.session.leave(how);
  }

  hear(state: SocketState): void {
    const { way, tuned } = this;
    switch (state.kind) {
      case 'SocketJoinedRoom': {
        if (way?.isPassed) this.take(null);
        AppNotifications.instance.takeBack(notJoined);
        // The join may have come from a page that lies over the talk screen. A way that is being checked reads its goal
        // from the dial.
        if (!this.isBeingChecked) tuned.showWhereTheyAre();
        OneVoicePath.instance.forgetTheChannelLeft();
        break;
      }
      case 'SocketReconnecting':
        if (!this.isOnlyATry) clearTimeout(way?.timeout);
        break;
      case 'SocketError':
        if (way?.isPassed) this.giveUp(state.message);
        break;
      case 'LeaveState':
        // By the phone's notice, for example. A way that the session doesn't know of yet goes on.
        if (way?.isPassed || (way?.leavesAnother && !way.isAskedAbout)) this.take(null);
        if (state.isTheirWish) OneVoicePath.instance.forgetTheChannelLeft();
        void AudioModeReset.reset();
        break;
    }
    this.showTheLink();
  }

  showTheLink(): void {
    const { tuned } = this;
    const { state, channelLink } = tuned.services.session;
    // A channel that the phone has kept is looked for without end, so the person must be able to leave it.
    const isKept =
      channelLink.value === 'connecting' && state.value.kind === 'SocketJoinedRoom' && !state.value.joined;
    const mayComeToNothing = this.isBeingChecked || (this.isOnlyATry && !this.way?.isLong);
    const link = mayComeToNothing ? 'connecting' : isKept ? 'reconnecting' : channelLink.value;
    if (link !== tuned.state.value.link) tuned.change({ link });
  }

  private take(way: Way | null): void {
    clearTimeout(this.way?.timeout);
    this.way = way;
    this.showTheLink();
  }

  /** Null when something keeps the person from it; they have been told. */
  private async check(way: Way): Promise<{ room: string; name: string } | null> {
    const { tuned } = this;
    const isWanted = () => way === this.way;
    const refuse = (...why: Parameters<typeof tuned.refuse>) => {
      tuned.refuse(...why);
      return null;
    };
    const { store, session, remote, permissions, questions } = tuned.services;
    if (!tuned.name) return refuse(t('ptt.chooseChannel'), WarningIcon);
    if (!hasWebRtc()) return refuse(t('ptt.noWebRtc'), WarningIcon);
    const mayTalk = () => {
      const policy = CustomerFeaturePolicySnapshot.fromPrefs(store);
      return (OwnSos.isUnderWay(session.ownSos.value) ? policy.forHelp : policy).decision('webrtcPtt');
    };
    // Whoever comes back after weeks is not refused for what the app has only yet to hear again.
    if (!mayTalk().allowed) await quietly(() => SessionKeeper.instance.refreshPolicy(), rightsTakeAtMost);
    if (!isWanted()) return null;
    const decision = mayTalk();
    if (!decision.allowed) return refuse(whyAFeatureIsRefused('webrtcPtt', decision), LockIcon);
    // The app itself leads nobody out of a call, and a ring has no voice yet.
    way.isAskedAbout = !way.isLed;
    if (way.isAskedAbout && !(await mayTakeTheVoiceFromACall(tuned.name, questions))) return null;
    way.isAskedAbout = false;
    if (!isWanted()) return null;

    // Without a voice, too, the others are told who needs help, and where.
    const callsForHelp = session.ownSos.pipe(filter(OwnSos.isUnderWay), map(Boolean));
    const mayBeHeard = defer(() =>
      mayUseTheMicrophone({ refused: 'permission.microphoneConnect', isWanted, permissions }),
    );
    if (!(await firstValueFrom(merge(callsForHelp, mayBeHeard)))) {
      void remote.reportConnectAction('voice', 'denied', { reasonCode: 'mic_permission' });
      return null;
    }
    if (!isWanted()) return null;
    const name = tuned.stored('display_name');
    if (!name) return refuse(t('ptt.chooseProfileName'), PersonIcon);
    const channel = tuned.entity;
    const room = channel && ChannelEntity.pttChannelId(channel);
    if (!room) return refuse(t('ptt.channelDenied'), LockIcon);
    tuned.select(channel);
    return { room, name };
  }

  private takesTooLong(way: Way): void {
    const { session } = this.tuned.services;
    if (isOnlySlow(session) || !this.isOnlyATry) {
      way.isLong = true;
      session.lookForTheChannel();
    } else this.giveUp(t('ptt.notJoined'));
  }

  /** They choose anew when they like. */
  private giveUp(why: string): void {
    this.end({ isTheirWish: true });
    AppNotifications.instance.error(why, { dedupeKey: notJoined });
    sayToWhoeverDoesNotLook(why);
  }
}
