import { distinctUntilChanged, filter, first, map, merge, Subscription, switchMap, timer } from 'rxjs';
import ChannelIcon from '~icons/material-symbols/settings-input-antenna-rounded';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import type { NamedChannel } from '../channel/NamedChannel.ts';
import { sayToWhoeverDoesNotLook } from '../channel/sayOutLoud.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { somebodyLooks } from '../host/somebodyLooks.ts';
import { ThePhoneIsLocked } from '../host/ThePhoneIsLocked.ts';
import { callerOf, namesOfCallers } from '../messages/callerOf.ts';
import { quietly } from '../network/quietly.ts';
import { getIt } from '../services.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications, type ToastData } from '../ui/toasts/AppNotifications.ts';
import { turnOf, turnsOf } from './interruptions/turnOf.ts';

/** What a call hears of the talk channel, and does to it. */
export interface TalkChannelHooks {
  isOnAChannel(): boolean;
  channelName(): string;
  channelId(): string;
  /** The one with this id, or else the one that the dial stands on. */
  joinTheChannel(id?: string): unknown;
  /** For a call they leave it without giving it up. */
  leaveTheChannel(how?: { forACall: boolean }): unknown;
  /**
   * For somebody who doesn't look. True as soon as the phone's talk service runs for it, false if nothing leads there now.
   * Where it has left their list, another one is joined.
   */
  comeBackTo(left: NamedChannel): Promise<boolean>;
  /** They have asked for it. */
  goBackTo(left: NamedChannel): unknown;
  /** It was offered, and nobody has said yes or no: the app leads back as soon as it can. */
  nobodyAnswers(left: NamedChannel): unknown;
  /** They want to be on none. */
  giveUpTheChannel(): unknown;
}

const channelOffer = 'offer-channel-back';
const channelLeft = 'left-channel-for-call';
const offerStandsFor = 8_000;
const thePhoneIsWaitedFor = 3_000;

const mayGoBackNow = () => !somebodyLooks() && turnOf('wayBack') === 'now';
/** As one yes or no: app, lock and turn all tell at once, and nobody is brought back twice. */
const mayGoBack = merge(appLifecycle, ThePhoneIsLocked.instance.locked, turnsOf('wayBack')).pipe(
  map(mayGoBackNow),
  distinctUntilChanged(),
);

const isTheOffer = ({ key }: ToastData) => key === channelOffer;

/** Somebody calls for help in the place of the offer, which could have had its time by now. */
const behindACallForHelp = timer(offerStandsFor).pipe(
  switchMap(() => AppNotifications.instance.showing),
  first((showing) => {
    const waits = AppNotifications.instance.cards.some(isTheOffer) && !showing.some(isTheOffer);
    return waits && showing.some(({ priority }) => priority === 'critical') && somebodyLooks();
  }),
);

/** Keeps a call and a talk channel from holding the voice at the same time. */
export class OneVoicePath {
  static readonly instance = new OneVoicePath();

  static answerWhileOnAChannelQuestion = (channel: string): string => t('oneVoice.answer', { channel });

  static callWhileOnAChannelQuestion = (channel: string): string => t('oneVoice.call', { channel });

  /** The reasons to choose from when a call is turned down. */
  static whyNotACallRightNow = (channel: string): string[] => [
    t('oneVoice.whyNot.onAChannel', { channel: channel.trim() || t('oneVoice.aChannel') }),
    t('oneVoice.whyNot.notNow'),
    t('oneVoice.whyNot.later'),
  ];

  /** Null until an account has come. */
  hooks: TalkChannelHooks | null = null;
  /** Until they are on a channel again, or want to be on none. */
  private left: NamedChannel | null = null;
  /** Who called for help there at that moment: off the channel, nobody hears how it ends. */
  private neededHelp: readonly string[] = [];
  /** From the end of the call on. */
  private bringing = Subscription.EMPTY;
  private wayBack: Promise<void> | undefined;
  /** For the offer of the latest call. */
  private waiting = Subscription.EMPTY;
  /** They have heard since the last call that they are off this one. */
  private heardOf: NamedChannel | null = null;

  get isOnAChannel(): boolean {
    return this.hooks?.isOnAChannel() ?? false;
  }

  /** They have left one for a call, and are to be back on it after that. */
  get hasLeftAChannel(): boolean {
    return this.left !== null;
  }

  /** As a question names it. */
  get channelName(): string {
    return this.hooks?.channelName().trim() || t('oneVoice.yourChannel');
  }

  /**
   * Leaves the channel, if there is one, and tells the person so. `placed` for a call of their own. One that they had left
   * before is offered again after this call.
   */
  async takeTheVoiceForACall({ placed = false } = {}): Promise<void> {
    const { hooks } = this;
    AppNotifications.instance.takeBack(channelOffer);
    const id = hooks?.isOnAChannel() ? hooks.channelId().trim() : '';
    if (!hooks || !id) return;
    const name = hooks.channelName().trim() || id;
    // On their way back to it, they have heard nothing new.
    if (this.left?.id !== id) {
      const { ownSos, sosCalls } = getIt.get(SocketBloc);
      const callers = OwnSos.isUnderWay(ownSos.value) ? [] : sosCalls.value.map(callerOf);
      this.neededHelp = namesOfCallers(
        callers.map((one) => ({ ...one, name: one.name || t('ptt.someone') })),
      );
    }
    this.left = { id, name };
    await hooks.leaveTheChannel({ forACall: true });
    AppNotifications.instance.show(t(placed ? 'oneVoice.leftToCall' : 'oneVoice.left', { channel: name }), {
      icon: ChannelIcon,
      dedupeKey: channelLeft,
      whenLocked: true,
    });
  }

  /**
   * Offers the channel back. Also for a call that the server refused to start. Whenever nobody looks, the app goes back by
   * itself, and the offer stands until it is there. It also does where nobody has answered, or could: a window may be in
   * sight, and whoever works beside it hears nothing of their channel.
   */
  async theCallEnded(): Promise<void> {
    const { left, neededHelp: names } = this;
    if (!left) return;
    this.heardOf = null;
    this.waiting.unsubscribe();
    const isNeeded = names.length > 0;
    const offer = isNeeded ? 'oneVoice.goBackToHelp' : 'oneVoice.goBack';
    let isAnswered = false;
    // The offer says it too.
    AppNotifications.instance.takeBack(channelLeft);
    AppNotifications.instance.show(t(offer, { names, channel: left.name }), {
      type: isNeeded ? 'warning' : 'info',
      // It stays for long. What a press comes to, and who calls, is shown meanwhile.
      priority: 'normal',
      icon: ChannelIcon,
      dedupeKey: channelOffer,
      duration: offerStandsFor,
      news: {
        isKnown: () => false,
        wasPutAway: () => {
          if (isAnswered) return;
          isAnswered = true;
          this.giveUpTheChannelLeft();
        },
        wasSeen: () => isAnswered || this.hooks?.nobodyAnswers(left),
      },
      actionLabel: t('oneVoice.rejoin'),
      onAction: () => {
        isAnswered = true;
        this.hooks?.goBackTo(left);
      },
    });
    if (this.bringing.closed) {
      this.bringing = mayGoBack.subscribe((may) => {
        this.wayBack = may ? this.bringThemBack() : undefined;
      });
    }
    this.waiting = behindACallForHelp.subscribe(() => this.hooks?.nobodyAnswers(left));
    this.bringing.add(this.waiting);
    await quietly(() => this.wayBack, thePhoneIsWaitedFor);
  }

  /** They are on a channel again, hang up to go on one, or want to be on none. */
  forgetTheChannelLeft(): void {
    this.left = null;
    this.bringing.unsubscribe();
    for (const said of [channelOffer, channelLeft]) AppNotifications.instance.takeBack(said);
  }

  /** The offer has just been put away, and goes by itself: a second tap would meet the next card. */
  private giveUpTheChannelLeft(): void {
    this.left = null;
    this.bringing.unsubscribe();
    this.hooks?.giveUpTheChannel();
  }

  private async bringThemBack(): Promise<void> {
    const { left } = this;
    const isOnTheWay = left && (await this.hooks?.comeBackTo(left));
    // If the next call rings by now, they are brought back after that.
    if (isOnTheWay || !mayGoBackNow() || !left || left !== this.left || left === this.heardOf) return;
    this.heardOf = left;
    const until = mayGoBack.pipe(filter((may) => !may));
    void sayToWhoeverDoesNotLook(t('oneVoice.onNone', { channel: left.name }), { until });
  }
}
