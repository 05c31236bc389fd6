import { BehaviorSubject } from 'rxjs';
import { firstFrameOverKeyguardChannel } from '../../host/channels/firstFrameOverKeyguardChannel.ts';
import type {
  LocalNotification,
  NotificationChannel,
  NotificationPress,
} from '../../host/notifications/LocalNotification.ts';
import { LocalNotifications } from '../../host/notifications/LocalNotifications.ts';
import { traceOnDevice } from '../../host/traceOnDevice.ts';
import { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { callRingtoneChoices } from '../../ui/sounds/CallRingtoneChoice.ts';
import { isSwitchedOn } from '../../ui/sounds/SfxCue.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { CustomerCallService } from '../CustomerCallService.ts';
import { ChannelInviteNotifications } from '../invites/ChannelInviteNotifications.ts';
import { CallState } from '../records/CallState.ts';
import { RingtoneController } from './RingtoneController.ts';
import { lastRingId, ringingRightNow, strikeTheRingOut, writeTheRingDown } from './writtenRing.ts';

export type CallNoticeAction = 'answer' | 'decline' | 'open';

export interface CallNoticePress {
  readonly action: CallNoticeAction;
  readonly callId: string;
}

interface EndOfARing {
  /** As it was last heard of. */
  readonly ring?: CallState | null | undefined;
  /** From here, but its reply got lost: the caller was on a call with nobody. */
  readonly wasAnswered?: boolean | undefined;
  readonly calls?: CustomerCallService;
  readonly isWanted?: () => boolean;
}

const noticeId = 908171;
/** A press that no page has acted on yet: the action and the call's id, with `|` between them. */
export const pendingPressKey = 'call_notice_pending_action';
const retiredChannels = ['', '_v2', '_classic', ...callRingtoneChoices.map(({ id }) => `_${id}`)].map(
  (ending) => `corvane_incoming_calls${ending}`,
);

const trace = (text: string) => traceOnDevice('CorvaneRing', text);

/** Shows a call while the app is not on screen, and carries presses on its notification to the app. */
export class CallNotifications {
  static readonly instance = new CallNotifications();

  /** Set back to null by the code that acts on the press. */
  readonly pressed = new BehaviorSubject<CallNoticePress | null>(null);
  /** Whether presses in `pressed` are acted on. */
  listening = false;

  private hasRetiredChannels = false;

  /** For a press that is no other notification's. */
  static takeResponse({ actionId, payload }: NotificationPress): void {
    if (payload) CallNotifications.instance.pressed.next(pressOf(actionId, payload));
  }

  /** The ring is its caller's matter. `isFelt`: where that is switched off, it vibrates instead. */
  async showIncoming(call: CallState, store = prefs(), isFelt = isRingSwitchedOff()): Promise<void> {
    this.retireChannels();
    // Side by side, so that a ring which is taken down a moment later goes altogether.
    await Promise.all([LocalNotifications.show(noticeFor(call, isFelt)), writeTheRingDown(store, call)]);
  }

  /** The ring goes on. */
  hideTheNotice(): Promise<void> {
    return LocalNotifications.cancel(noticeId);
  }

  async takeDownAnyRing(store = prefs()): Promise<void> {
    AudioPlayerHelper.stopCallRingtone();
    await Promise.all([this.hideTheNotice(), strikeTheRingOut(store)]);
  }

  /** `ring` is the one that has ended, where that is known. Else it is the one that was written down. */
  async takeDownRingAndSayIfNobodyGotToIt(
    store: SharedPrefsStorageService,
    {
      ring = ringingRightNow(store),
      wasAnswered = false,
      calls = new CustomerCallService({ store }),
      isWanted,
    }: EndOfARing = {},
  ): Promise<void> {
    const callId = ring?.callId ?? lastRingId(store);
    await this.takeDownAnyRing(store);
    if (!callId) return;
    const call = ring && !CallState.ringsForMe(ring, store) ? ring : await calls.state(callId);
    if (isWanted?.() === false) return;
    // Others may be on a group's call that this person never got to.
    const wentOnWithoutThem =
      call !== null && CallState.isAnswered(call) && CallState.ringsForMe(call, store);
    if (!wasAnswered && !wentOnWithoutThem && !aMissedCallWorthSaying(call?.status)) {
      return trace(`the ring stopped and it was ${call?.status}; said nothing`);
    }
    const name = (call?.peerName.trim() || ring?.peerName.trim()) ?? '';
    // Whoever allows no notifications learns of it once they are back.
    if (!(await SystemNotices.instance.sayACallWasMissed(name))) {
      AppNotifications.instance.info(SystemNotices.missedCallFrom(name), {
        dedupeKey: `missed-call-${callId}`,
        waitsForThem: true,
      });
    }
    trace(`said a call from ${call?.peerName || 'somebody'} was missed`);
  }

  /**
   * Presses on the lock screen's panel, and those that the unseen page has taken. Each is given once, as soon as whoever
   * kept it tells: the other may take half a minute.
   */
  async takeUpAnyPressThatDidNotLand(store = prefs()): Promise<void> {
    const take = (press: CallNoticePress | null) => press && this.pressed.next(press);
    await Promise.all([
      pressOnThePanel(store).then(take),
      takePendingPress(store)
        .catch(() => null)
        .then(take),
    ]);
  }

  /** They would stay listed in the phone's settings for ever. */
  private retireChannels(): void {
    if (this.hasRetiredChannels) return;
    this.hasRetiredChannels = true;
    for (const id of retiredChannels) void LocalNotifications.deleteChannel(id);
  }
}

/** A call of which nothing can be learnt counts as missed. */
const aMissedCallWorthSaying = (status = '') =>
  ['', 'missed', 'cancelled'].includes(status.trim().toLowerCase());

const pressOf = (actionId: string | null | undefined, callId: string): CallNoticePress => ({
  action: actionId === 'answer' || actionId === 'decline' ? actionId : 'open',
  callId,
});

export const isOfACall = ({ payload }: NotificationPress) =>
  payload.trim() !== '' && !payload.trim().startsWith('invite|') && !NoticeRoute.decode(payload);

/** The panel is for invitations too. */
async function pressOnThePanel(store: SharedPrefsStorageService): Promise<CallNoticePress | null> {
  const press = await firstFrameOverKeyguardChannel.takePressed();
  if (press?.kind === 'invite') {
    await ChannelInviteNotifications.instance.takePress(press.id, press.action, store);
  }
  return press?.kind === 'call' && press.id ? pressOf(press.action, press.id) : null;
}

async function takePendingPress(store: SharedPrefsStorageService): Promise<CallNoticePress | null> {
  await store.reload();
  const text = store.getStringValue(pendingPressKey)?.trim();
  if (!text) return null;
  await store.removeKey(pendingPressKey);
  const [actionId, callId, ...more] = text.split('|');
  return callId?.trim() && more.length === 0 ? pressOf(actionId, callId.trim()) : null;
}

export const isRingSwitchedOff = () => !isSwitchedOn(['sound_incoming_call']);

const aSecond = 1000;
/** From a pause on, for as long as a call rings. */
const likeARing = [0, ...Array.from({ length: 59 }, () => aSecond)];

const channelFor = (words: 'ring' | 'ringFelt', id: string, vibration: NotificationChannel['vibration']) => ({
  id: `corvane_incoming_calls_${id}`,
  name: NoticeWords.text(`notice.channel.${words}.name`),
  description: NoticeWords.text(`notice.channel.${words}.about`),
  importance: 'max' as const,
  sound: null,
  vibration,
});

const noticeFor = (call: CallState, isFelt: boolean): LocalNotification => ({
  id: noticeId,
  // The ring comes from the ringer, so neither has a sound, but where that rings in vain. It is not asked to vibrate alone:
  // without a tone that it knows, a phone may play its usual one.
  channel: isFelt
    ? channelFor('ringFelt', 'vibrating', likeARing)
    : {
        ...channelFor('ring', 'quiet', false),
        sound: RingtoneController.instance.ringsInVain ? 'default' : null,
      },
  title: call.peerName,
  body: NoticeWords.text('notice.ring.text'),
  payload: call.callId,
  priority: 'high',
  category: 'call',
  ongoing: true,
  fullScreen: true,
  buttons: [
    { id: 'decline', label: NoticeWords.text('notice.action.decline'), opensTheApp: false },
    { id: 'answer', label: NoticeWords.text('notice.action.answer'), opensTheApp: true },
  ],
});
