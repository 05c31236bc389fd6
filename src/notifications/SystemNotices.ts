import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { devicePermissions } from '../account/permissions/devicePermissions.ts';
import { ConnectedSystem } from '../account/servers/ConnectedSystem.ts';
import { ago } from '../host/ago.ts';
import { atMost } from '../host/atMost.ts';
import type { LocalNotification, ShownNotification } from '../host/notifications/LocalNotification.ts';
import { LocalNotifications } from '../host/notifications/LocalNotifications.ts';
import { AppAlert } from '../messages/alerts/AppAlert.ts';
import { bareNoticeId } from '../messages/bareNoticeId.ts';
import type { ConversationId } from '../messages/ConversationId.ts';
import { prefs, type SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { inTurn } from '../storage/withLock.ts';
import { NoticeWords } from '../ui/texts/NoticeWords.ts';
import { OffForNow } from '../voice/OffForNow.ts';
import { alertNotification } from './alertNotification.ts';
import { CallForHelp } from './CallForHelp.ts';
import { NoticeRoute } from './NoticeRoute.ts';
import { noticeChannels } from './noticeChannels.ts';
import { idForAlert, idForTransfer, isOneOfMany, noticeIds } from './noticeIds.ts';
import { type TransferProgress, transferNotification } from './transferNotification.ts';
import { placesForFiles, whatHasNoRoom } from './whatHasNoRoom.ts';

/** Some phones never do, and an SOS must not wait for that. */
const saysWhatItShowsWithin = 1_000;
/** An SOS may wait behind many messages, and none of them asks a phone again that has just been silent. */
const isLeftAloneFor = 60_000;

type Tray = Omit<typeof LocalNotifications, 'presses'>;

/** A withdrawal that overtook its showing would leave a notification that nobody can swipe away. */
const inOrder = <T>(work: () => Promise<T>) => inTurn('system_notices', work);
/** For messages and notices, and for what withdraws them: however many wait, an SOS comes after one of them at most. */
const behindOthers = <T>(work: () => Promise<T>) => inTurn('system_notices_of_messages', work);

/** The app's notifications, but for those of a ringing call and an invitation. Each showing answers whether it shows. */
export class SystemNotices {
  static readonly instance = new SystemNotices(LocalNotifications, prefs);

  private readonly tray: Tray;
  private readonly store: () => SharedPrefsStorageService;
  private ready = false;
  private wasSilentAt = Number.NEGATIVE_INFINITY;
  /** The files on their way that have a notification. */
  private readonly files = new Set<number>();

  constructor(tray: Tray, store: () => SharedPrefsStorageService) {
    this.tray = tray;
    this.store = store;
  }

  async requestPermission(): Promise<void> {
    await inOrder(() => this.setUp());
    await devicePermissions.request('notifications');
  }

  /** `isPlain` for one that only says that something came: it must not come after, and replace, the words of an alarm. */
  show(alert: AppAlert, { isPlain = false } = {}): Promise<boolean> {
    if (alert.kind === 'emergency' && !alert.emergencyAlert) return this.showCall(this.callOf(alert));
    const route = NoticeRoute.forAlert(alert);
    // What came may be a message in a chat, and no work alert.
    const payload = this.payloadFor(isPlain ? { ...route, inNoChat: false } : route);
    const post = () =>
      this.post(async () => {
        const notification = await this.notificationFor(alert, payload);
        if (isOneOfMany(notification.id)) await this.makeRoomFor(notification);
        return notification;
      });
    return isPlain || AppAlert.isEmergency(alert) ? post() : behindOthers(post);
  }

  /** Shows how far a file on its way has come. One that finds no place gets the next that is free. */
  async sending(file: string, key: string, transfer: TransferProgress = {}): Promise<boolean> {
    const id = idForTransfer(key);
    if (!this.files.has(id) && this.files.size >= placesForFiles) return false;
    this.files.add(id);
    return this.post(() => transferNotification(file, key, transfer));
  }

  sent(key: string): Promise<void> {
    const id = idForTransfer(key);
    this.files.delete(id);
    return this.withdraw(id);
  }

  /** For a start: no file is on its way yet, so whatever says so was left by an earlier run. */
  clearTransfers(): Promise<void> {
    return inOrder(async () => {
      for (const { id, channelId } of await this.tray.showing())
        if (channelId === noticeChannels.transfers.id) await this.tray.cancel(id);
    });
  }

  /** Withdraws those of all messages and work alerts. What else stands beside them, such as a missed call, stays. */
  async clear(): Promise<void> {
    const isOfAMessage = (route: NoticeRoute | null) =>
      route !== null && NoticeRoute.conversationOf(route) !== null;
    await Promise.all([this.withdraw(noticeIds.allMessages), this.withdrawMessages(isOfAMessage)]);
  }

  clearConversation(conversation: ConversationId): Promise<void> {
    return this.withdrawMessages((route) => route !== null && NoticeRoute.isAbout(route, conversation));
  }

  /** For `clearRead`, before the server is asked what is unread. */
  showing(): Promise<ShownNotification[]> {
    return this.tray.showing();
  }

  /** Withdraws those that showed before. One that has changed since tells of a message that has just come. */
  async clearRead(
    before: readonly ShownNotification[],
    isRead: (conversation: ConversationId) => boolean,
  ): Promise<void> {
    if (before.length === 0) return;
    const known = new Set(before.map(({ payload }) => payload));
    await this.withdrawMessages((route, { payload }) => {
      const conversation = route && NoticeRoute.whereItIsRead(route);
      return conversation !== null && known.has(payload) && isRead(conversation);
    });
  }

  /** Those for whom the notification of an SOS stands, for this account. */
  async shownCalls(): Promise<CallForHelp[]> {
    // An alarm of the branch may stand in its place.
    const isOfCalls = ({ id, channelId }: ShownNotification) =>
      id === noticeIds.emergency && channelId !== noticeChannels.emergencyAlerts.id;
    const shown = (await this.tray.showing()).find(isOfCalls);
    return CallForHelp.decode(shown?.payload ?? '').filter((one) => this.isOwn(one));
  }

  /**
   * Takes out those that are over, and gives them. The others stay without a sound, with all that are known to be
   * `running`: of somebody who calls from two devices, only the newer call stands there.
   */
  clearCalls(
    isOver: (wakeId: string, shown: CallForHelp) => boolean,
    running: readonly AppAlert[] = [],
  ): Promise<CallForHelp[]> {
    return inOrder(async () => {
      const shown = await this.shownCalls();
      const over = shown.filter((one) => one.alert && isOver(one.alert, one));
      if (over.length === 0) return over;
      const stay = shown.filter((one) => !over.includes(one));
      const calls = running.map((alert) => this.callOf(alert)).reduce(CallForHelp.add, stay);
      if (calls.length > 0) {
        const notification = await this.notificationOf(calls);
        await this.tray.show({ ...notification, alertsOnlyOnce: true, fullScreen: false });
      } else await this.tray.cancel(noticeIds.emergency);
      return over;
    });
  }

  /** That of a message which was deleted. */
  clearMessage(messageId: number): Promise<void> {
    const idAs = (kind: 'message' | 'broadcast') => idForAlert(AppAlert.of({ kind, title: '', messageId }));
    const meant = [idAs('message'), idAs('broadcast')];
    return this.withdrawEach(({ id }, route) => meant.includes(id) && this.isOwn(route));
  }

  /** The ids of this account's notices that have one. */
  async shownNotices(): Promise<string[]> {
    const routes = (await this.whatShows()).map(({ payload }) => NoticeRoute.decode(payload));
    return routes.flatMap((route) => (route?.notice && this.isOwn(route) ? route.notice : []));
  }

  /** Those of announcements that are over or were read: of these, or of all. */
  clearNotices(ids?: readonly string[]): Promise<void> {
    const meant = ids?.map(bareNoticeId);
    // What is no announcement has no such id.
    const isMeant = (id: string) => id !== '' && (!meant || meant.includes(bareNoticeId(id)));
    return this.withdrawEach((_shown, route) => route !== null && isMeant(route.notice) && this.isOwn(route));
  }

  showOwnSos(body: string, title: string): Promise<boolean> {
    return this.post(() => ({
      id: noticeIds.ownSos,
      channel: noticeChannels.ownSos,
      title,
      body,
      priority: 'max',
      category: 'alarm',
      silent: true,
      ongoing: true,
      fullScreen: true,
      isPublic: true,
    }));
  }

  clearOwnSos(): Promise<void> {
    return this.withdraw(noticeIds.ownSos);
  }

  /** For whoever is on a channel and doesn't look at the app. */
  askForANewProof(): Promise<boolean> {
    return this.post(() => ({
      id: noticeIds.newProof,
      channel: noticeChannels.messages,
      title: NoticeWords.text('notice.newProof.title'),
      body: NoticeWords.text('notice.newProof.text'),
      priority: 'high',
      silent: this.areSilenced,
      isPublic: true,
    }));
  }

  newProofIsThere(): Promise<void> {
    return this.withdraw(noticeIds.newProof);
  }

  static missedCallFrom = (name: string): string =>
    NoticeWords.format(name ? 'notice.missed.title' : 'notice.missed.titleNoName', { name });

  sayACallWasMissed(caller: string): Promise<boolean> {
    const payload = this.payloadFor(NoticeRoute.to('callHistory'));
    return this.post(() => ({
      id: noticeIds.missedCall,
      channel: noticeChannels.messages,
      title: SystemNotices.missedCallFrom(caller.trim()),
      body: NoticeWords.text('notice.missed.text'),
      payload,
      priority: 'default',
      silent: true,
      isPublic: true,
    }));
  }

  forgetAMissedCall(): Promise<void> {
    return this.withdraw(noticeIds.missedCall);
  }

  private post(make: () => LocalNotification | Promise<LocalNotification>): Promise<boolean> {
    return inOrder(async () => {
      await this.setUp();
      return this.tray.show(await make());
    });
  }

  private async makeRoomFor({ id, channel, payload = '' }: LocalNotification): Promise<void> {
    const others = (await this.whatShows()).filter((one) => isOneOfMany(one.id) && one.id !== id);
    const routeOf = (one: ShownNotification) =>
      one.channelId === noticeChannels.emergencyAlerts.id ? null : NoticeRoute.decode(one.payload);
    const gone = whatHasNoRoom([...others, { id, channelId: channel.id, payload }], routeOf);
    for (const one of gone) await this.tray.cancel(one.id);
  }

  /** None where the phone doesn't say. */
  private async whatShows(): Promise<readonly ShownNotification[]> {
    if (ago(this.wasSilentAt) < isLeftAloneFor) return [];
    const asking = this.tray.showing().catch(() => []);
    // It was only busy, as at a start.
    void asking.then(() => {
      this.wasSilentAt = Number.NEGATIVE_INFINITY;
    });
    const shown = await atMost(saysWhatItShowsWithin, asking, null);
    if (!shown) this.wasSilentAt = Date.now();
    return shown ?? [];
  }

  /** Nobody who calls for help waits for a phone that is long in saying what it shows. */
  private showCall(call: CallForHelp): Promise<boolean> {
    return this.post(async () => {
      const shown = await atMost(
        saysWhatItShowsWithin,
        this.shownCalls().catch(() => []),
        [],
      );
      return this.notificationOf(CallForHelp.add(shown, call));
    });
  }

  private callOf(alert: AppAlert): CallForHelp {
    return CallForHelp.of(alert, this.activeAccount());
  }

  private notificationOf(calls: readonly CallForHelp[]): Promise<LocalNotification> {
    const alert = AppAlert.of({ kind: 'emergency', ...CallForHelp.inOneNotice(calls) });
    return this.notificationFor(alert, CallForHelp.encode(calls));
  }

  private async notificationFor(alert: AppAlert, payload: string): Promise<LocalNotification> {
    const hasWorkAlerts = await this.hasWorkAlerts();
    const soundsForAnSos = this.store().getBoolValue('sound_sos_alert', true);
    return alertNotification(alert, payload, {
      hasWorkAlerts,
      soundsForAnSos,
      areSilenced: this.areSilenced,
    });
  }

  private get areSilenced(): boolean {
    return OffForNow.holds(this.store(), 'notices_silenced');
  }

  private withdraw(id: number): Promise<void> {
    return inOrder(() => this.tray.cancel(id));
  }

  /** Whoever has the phone next must neither read them nor be led on by them. */
  forgetAccount(accountId: string): Promise<void> {
    return this.withdrawEach((_shown, route) => route?.acct === accountId);
  }

  private withdrawMessages(
    isSettled: (route: NoticeRoute | null, shown: ShownNotification) => boolean,
  ): Promise<void> {
    const channels = [noticeChannels.messages.id, noticeChannels.workAlerts.id];
    return this.withdrawEach(
      (shown, route) => channels.includes(shown.channelId) && this.isOwn(route) && isSettled(route, shown),
    );
  }

  /** What becomes of this account's messages says nothing about another's. */
  private isOwn(route: NoticeRoute | null): boolean {
    return !route?.acct || route.acct === this.activeAccount();
  }

  private withdrawEach(
    isMeant: (shown: ShownNotification, route: NoticeRoute | null) => boolean,
  ): Promise<void> {
    const withdraw = async () => {
      for (const shown of await this.tray.showing()) {
        if (isMeant(shown, NoticeRoute.decode(shown.payload))) await this.tray.cancel(shown.id);
      }
    };
    return behindOthers(() => inOrder(withdraw));
  }

  /** Lists the channels in the phone's settings. One that fails is tried again next time, and holds nothing back. */
  private async setUp(): Promise<void> {
    if (this.ready) return;
    const { workAlerts } = noticeChannels;
    const hasWorkAlerts = await this.hasWorkAlerts();
    const wanted = Object.values(noticeChannels).filter((channel) => channel !== workAlerts || hasWorkAlerts);
    const made = await Promise.all(wanted.map((channel) => this.tray.makeChannel(channel)));
    if (!hasWorkAlerts) await this.tray.deleteChannel(workAlerts.id);
    this.ready = made.every(Boolean);
  }

  private async hasWorkAlerts(): Promise<boolean> {
    await this.store().reload();
    return ConnectedSystem.has(ConnectedSystem.of(this.store()), 'operator_alerts');
  }

  private payloadFor(route: NoticeRoute): string {
    return NoticeRoute.encode(NoticeRoute.forAccount(route, this.activeAccount()));
  }

  private activeAccount(): string | null {
    return CustomerAccountScope.activeAccountId(this.store());
  }
}
