import { BehaviorSubject } from 'rxjs';
import { ago } from '../../host/ago.ts';
import { CorvaneRinger } from '../../host/channels/CorvaneRinger.ts';
import type { LocalNotification } from '../../host/notifications/LocalNotification.ts';
import { LocalNotifications } from '../../host/notifications/LocalNotifications.ts';
import { traceOnDevice } from '../../host/traceOnDevice.ts';
import { parseInteger } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import type { PlainKey } from '../../storage/StoredKey.ts';
import { withLock } from '../../storage/withLock.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { isSwitchedOn } from '../../ui/sounds/SfxCue.ts';
import { NoticeWords } from '../../ui/texts/NoticeWords.ts';
import type { ChannelInvite } from './ChannelInvite.ts';
import { answeredLastKey, InvitePress, pendingActionKey } from './InvitePress.ts';

const notificationId = 4711;
const payloadStart = 'invite|';
const standsFor = 180_000;

const keys = {
  owner: 'channel_invite_notice_owner',
  payload: 'channel_invite_notice_payload',
  title: 'channel_invite_notice_title',
  raisedAt: 'channel_invite_notice_raised_at',
} as const;

export interface Asked {
  readonly invitationId: number;
  readonly channelId: string;
  readonly title: string;
  readonly body: string;
  /** In seconds; a minute if nothing is said. */
  readonly expiresIn?: number;
}

/** An invitation as a notification, for somebody who is not looking at the app. One stands at a time. */
export class ChannelInviteNotifications {
  static readonly instance = new ChannelInviteNotifications();

  static isOurs(payload: string | null): boolean {
    return payload?.startsWith(payloadStart) ?? false;
  }

  static standingRightNow(store: SharedPrefsStorageService): boolean {
    const raisedAt = parseInteger(store.getStringValue(keys.raisedAt)?.trim() ?? '') ?? 0;
    return Boolean(store.getStringValue(keys.owner)?.trim()) && ago(raisedAt) <= standsFor;
  }

  /** The latest press, as it is stored. */
  readonly pressed = new BehaviorSubject<string | null>(null);
  /** An alert and the watch may bring the same invitation before either has written it down. */
  private askedLast = 0;

  /** False when it is not shown. */
  async show(invite: ChannelInvite, store = prefs()): Promise<boolean> {
    if (invite.status !== 'pending') return false;
    const title = NoticeWords.format('notice.invite.title', { channel: invite.channelName });
    const body = NoticeWords.format('notice.invite.text', { name: invite.inviterName });
    return this.ask({ ...invite, title, body }, store, store.getStringValue(answeredLastKey));
  }

  /** For an alert, which may come later than the answer to the invitation. */
  showAsked(asked: Asked, store = prefs()): Promise<boolean> {
    return this.ask(asked, store, null);
  }

  /**
   * The app, the call watch and a push may bring one invitation in the same moment: only the first chimes, and none asks
   * again after the answer to it. `answered` is the invitation whose answer was known before this one was brought: a
   * join that did not get through is offered again.
   */
  private ask(asked: Asked, store: SharedPrefsStorageService, answered: string | null): Promise<boolean> {
    return oneAtATime(async () => {
      await store.reload();
      const id = asked.invitationId;
      const latest = store.getStringValue(answeredLastKey);
      const isAnswered =
        latest === String(id) && (answered !== latest || InvitePress.waiting(store)?.invitationId === id);
      return !isAnswered && this.raise(asked, store);
    });
  }

  private async raise(asked: Asked, store: SharedPrefsStorageService): Promise<boolean> {
    const { invitationId: id, channelId, title } = asked;
    if (id < 1) {
      trace('asked to show an invitation with no number');
      return false;
    }
    const isNews = this.askedLast !== id && store.getStringValue(keys.owner) !== String(id);
    const vibrates = !isSwitchedOn([]);
    // Another one would take the place of the first while that still vibrates. Any other may know more, such as its end.
    if (!isNews && vibrates && ChannelInviteNotifications.standingRightNow(store)) return true;
    this.askedLast = id;
    const isFelt = isNews && vibrates;
    if (isNews && !isFelt) void quietly(chime);
    const payload = `${payloadStart}${id}|${channelId}`;
    if (!(await LocalNotifications.show(notificationFor(asked, payload, isFelt)))) {
      trace(`could not ask them onto ${channelId} (#${id}): not shown`);
      return false;
    }
    trace(`asked them onto ${channelId} (#${id})`);
    await write(store, [
      [keys.owner, String(id)],
      [keys.payload, payload],
      [keys.title, title],
      [keys.raisedAt, String(Date.now())],
    ]);
    return true;
  }

  /** One that is only just being shown goes, too. */
  takeDown(store = prefs()): Promise<void> {
    return oneAtATime(async () => {
      this.askedLast = 0;
      await LocalNotifications.cancel(notificationId);
      if (!store.getStringValue(keys.owner)) return;
      await write(store, [
        [keys.owner, ''],
        [keys.payload, ''],
        [keys.title, ''],
        [keys.raisedAt, ''],
      ]);
    });
  }

  /** Writes the press down, so that it is not lost when no page is open yet that could act on it. */
  async takePress(payload: string, actionId: string | null, store = prefs()): Promise<void> {
    if (!ChannelInviteNotifications.isOurs(payload)) return;
    const action = actionId?.trim() || 'invite-open';
    const press = `${action}|${payload.slice(payloadStart.length)}`;
    trace(`pressed ${action}`);
    const waiting = InvitePress.waiting(store);
    const isForThis = payload.startsWith(`${payloadStart}${waiting?.invitationId}|`);
    // On some phones, that the app opens for it counts as a press too, and must not take the answer's place.
    const isAnswered = waiting !== null && isForThis && InvitePress.isAnAnswer(waiting);
    const isTheLatest = !isAnswered || InvitePress.isAnAnswer({ action });
    const writing = isTheLatest && write(store, [[pendingActionKey, press]]);
    const latest = InvitePress.waiting(store);
    if (latest && InvitePress.isAnAnswer(latest))
      await write(store, [[answeredLastKey, String(latest.invitationId)]]);
    await writing;
    await this.takeDown(store);
    this.pressed.next(press);
  }
}

const oneAtATime = <T>(work: () => Promise<T>): Promise<T> => withLock('showing_an_invitation', work);

/** `isFelt`: it vibrates in place of the chime. */
function notificationFor(
  { title, body, expiresIn = 0 }: Asked,
  payload: string,
  isFelt: boolean,
): LocalNotification {
  const words = isFelt ? 'inviteFelt' : 'invite';
  return {
    id: notificationId,
    channel: {
      id: isFelt ? 'corvane_channel_invites_vibrating' : 'corvane_channel_invites',
      name: NoticeWords.text(`notice.channel.${words}.name`),
      description: NoticeWords.text(`notice.channel.${words}.about`),
      importance: 'max',
      sound: null,
      vibration: isFelt,
    },
    title,
    body,
    payload,
    priority: 'high',
    category: 'social',
    fullScreen: true,
    silent: !isFelt,
    timeoutMs: expiresIn >= 1 ? expiresIn * 1000 : 60_000,
    buttons: [
      { id: 'invite-decline', label: NoticeWords.text('notice.action.noThanks'), opensTheApp: false },
      { id: 'invite-join', label: NoticeWords.text('notice.action.join'), opensTheApp: true },
    ],
  };
}

async function chime(): Promise<void> {
  if (!(await CorvaneRinger.chime('corvane_invite'))) await AudioPlayerHelper.playChannelInvite();
}

async function write(
  store: SharedPrefsStorageService,
  values: readonly (readonly [PlainKey, string])[],
): Promise<void> {
  await Promise.allSettled(values.map(([key, value]) => store.setStringValue(key, value)));
}

const trace = (text: string) => traceOnDevice('CorvaneInvite', text);
