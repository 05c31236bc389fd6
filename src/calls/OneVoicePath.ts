import { BehaviorSubject } from 'rxjs';
import ChannelIcon from '~icons/material-symbols/settings-input-antenna-rounded';
import { t } from '../ui/texts/PttLocalizations.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';

/** What the talk screen tells of its channel, and does to it. */
export interface TalkChannelHooks {
  isOnAChannel(): boolean;
  channelName(): string;
  channelId(): string;
  /** The one with this id, or else the one that the dial stands on. */
  joinTheChannel(id?: string): unknown;
  leaveTheChannel(): unknown;
}

export interface ChannelLeft {
  readonly id: string;
  readonly name: string;
}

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

  /** Null until there is a talk screen. */
  hooks: TalkChannelHooks | null = null;
  private channelLeft: ChannelLeft | null = null;

  get isOnAChannel(): boolean {
    return this.hooks?.isOnAChannel() ?? false;
  }

  /** As a question names it. */
  get channelName(): string {
    return this.hooks?.channelName().trim() || t('oneVoice.yourChannel');
  }

  /** Leaves the channel, if there is one, and tells the person so. `placed` for a call of their own. */
  async takeTheVoiceForACall({ placed = false } = {}): Promise<ChannelLeft | null> {
    const { hooks } = this;
    const id = hooks?.isOnAChannel() ? hooks.channelId().trim() : '';
    if (!hooks || !id) return null;
    const left = { id, name: hooks.channelName().trim() || id };
    this.channelLeft = left;
    await hooks.leaveTheChannel();
    AppNotifications.instance.show(
      t(placed ? 'oneVoice.leftToCall' : 'oneVoice.left', { channel: left.name }),
      {
        icon: ChannelIcon,
        dedupeKey: 'left-channel-for-call',
        whenLocked: true,
      },
    );
    return left;
  }

  /** Offers the channel back, once. Also for a call that the server refused to start. */
  theCallEnded(): ChannelLeft | null {
    const left = this.channelLeft;
    this.channelLeft = null;
    if (!left) return null;
    AppNotifications.instance.show(t('oneVoice.goBack', { channel: left.name }), {
      icon: ChannelIcon,
      dedupeKey: 'offer-channel-back',
      duration: 8000,
      waitsForThem: true,
      actionLabel: t('oneVoice.rejoin'),
      onAction: () => offerChannelBack.next(left.id),
    });
    return left;
  }

  /** The person hangs up to go on a channel, so the one that they left for the call is not offered back. */
  forgetTheChannelLeft(): void {
    this.channelLeft = null;
  }
}

/** The id of the channel that somebody wants back after a call. The talk screen takes it. */
export const offerChannelBack = new BehaviorSubject<string | null>(null);
