import type { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { perVisit } from '../../account/visit/perVisit.ts';
import { SocketBloc } from '../../channel/bloc/SocketBloc.ts';
import { joinedChannelId } from '../../channel/joinedChannelId.ts';
import { ago } from '../../host/ago.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import type { AppAlert } from '../../messages/alerts/AppAlert.ts';
import type { AlertWords } from '../../messages/alerts/phrasings.ts';
import { parseInteger } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';
import { SteadyPoll } from '../../network/SteadyPoll.ts';
import { CallForHelp } from '../../notifications/CallForHelp.ts';
import type { NoticeRoute } from '../../notifications/NoticeRoute.ts';
import { SystemNotices } from '../../notifications/SystemNotices.ts';
import { getIt } from '../../services.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { AppNotifications } from '../../ui/toasts/AppNotifications.ts';
import { sosIsOver } from '../wake/sosIsOver.ts';
import { callsWithACard, cardKeyOf, showCardOf, wasWithdrawn, whoCallsAndWhere } from './alertCard.ts';
import { sayWhenTheyCalled } from './sayWhenTheyCalled.ts';

const asksFor = 3_000;
const asksEvery = 30_000;
/** One that is so new is shown before the server is asked: it may itself have brought the app to the front. */
const isNewsFor = 10_000;

/** Their own channel tells who calls there, once and while it is there. It says nothing of a call in its chat. */
const isOnTheirChannel = ({ target, channel }: NoticeRoute) =>
  target === 'talkScreen' &&
  channel === joinedChannelId(prefs()) &&
  getIt.get(SocketBloc).channelLink.value === 'onTheChannel';

/**
 * The emergencies that came while nobody could see a card of them. Until then, and before it is shown, the server is
 * asked whether a call for help still runs; without an answer, it does.
 */
export class EmergenciesToSee {
  static readonly of = perVisit((visit) => new EmergenciesToSee(visit));

  private readonly visit: AccountVisit;
  private waiting: { readonly alert: AppAlert; readonly since: Date }[] = [];
  /** Each colleague's latest call for help that was told in this run. Without a caller, its wake id stands for them. */
  private readonly told = new Map<number | string, AppAlert>();
  /** By wake id, with what the card says of who calls, and where. */
  private readonly cards = new Map<string, { readonly alert: AppAlert; readonly words: string }>();

  private readonly asking = new SteadyPoll({
    every: asksEvery,
    atStart: false,
    round: () => this.lookAgain(),
  });

  private constructor(visit: AccountVisit) {
    this.visit = visit;
    visit.add(() => this.asking.stop());
  }

  /** At once, or once somebody may look. A notification of it may stand in either case. */
  tell(alert: AppAlert): void {
    const since = this.takeBackTheEarlierWordOf(alert) ?? new Date();
    if (appLifecycle.value === 'resumed') this.showCard(alert);
    else this.waiting.push({ alert, since });
    if (!this.visit.isOver) this.asking.start();
  }

  /**
   * For whoever presses its notification, or finds it there in a later run. The card may have gone long before that, or have
   * been an earlier run's.
   */
  tellAgain(call: NoticeRoute, words?: AlertWords): void {
    const alert = CallForHelp.alertOf(call, words);
    const { wakeId, title } = alert;
    const isToBeSeen = callsWithACard().includes(wakeId || title);
    const isWaiting = this.waiting.some((one) => one.alert.wakeId === wakeId);
    if (isToBeSeen || isWaiting || isOnTheirChannel(call)) return;
    this.takeBackTheEarlierWordOf(alert);
    // Also where the phone has yet to bring the app up: it is not known since when they call, and that is not since now.
    this.showCard(alert);
    this.asking.start();
  }

  /** Its channel has told that it is over. */
  drop(wakeId: string): void {
    this.waiting = this.waiting.filter(({ alert }) => alert.wakeId !== wakeId);
  }

  /** The directory may name a caller, and the list of channels say where they are, only once the card is there. */
  nameAllAnew(): void {
    for (const { alert } of this.cards.values()) this.nameAnew(alert);
  }

  nameAnew(alert: AppAlert): void {
    const before = this.cards.get(alert.wakeId)?.words;
    if (before === undefined) return;
    const words = whoCallsAndWhere(alert);
    this.cards.set(alert.wakeId, { alert, words });
    AppNotifications.instance.reword(cardKeyOf(alert.wakeId), (text) => text.replace(before, () => words));
  }

  /** For when somebody may look again. The notification that stands may be an earlier run's. */
  async lookAgain(): Promise<void> {
    const isNews = ({ since }: { since: Date }) => ago(since) < isNewsFor;
    this.show(isNews);
    const over = new Set<string>();
    const ask = async (wakeId: string) => (await sosIsOver(wakeId, prefs())) && over.add(wakeId);
    let mayStand = true;
    let calls: readonly CallForHelp[] = [];
    // A phone may be long in saying what it shows.
    await quietly(
      () =>
        Promise.all([
          SystemNotices.instance.shownCalls().then(async (shown) => {
            calls = shown;
            const areOver = await Promise.all(shown.map(({ alert }) => ask(alert)));
            mayStand = areOver.includes(false);
          }),
          ...this.calls.map(({ wakeId }) => ask(wakeId)),
          ...callsWithACard().map(ask),
        ]),
      asksFor,
    );
    if (this.visit.isOver) return;
    this.waiting = this.waiting.filter(({ alert }) => !over.has(alert.wakeId) && !wasWithdrawn(alert));
    for (const wakeId of over) AppNotifications.instance.takeBack(cardKeyOf(wakeId));
    if (over.size > 0) void SystemNotices.instance.clearCalls((id) => over.has(id));
    this.show(() => true);
    // Of one without a number nobody could say whether it is over, and it may be days old.
    const isUntold = ({ alert }: CallForHelp) =>
      parseInteger(alert) !== null && !over.has(alert) && !this.cards.has(alert);
    // A card that waits for somebody to look would come up for an SOS that has ended since.
    if (appLifecycle.value === 'resumed')
      for (const call of calls.filter(isUntold)) this.tellAgain(call, call);
    if (this.waiting.length === 0 && callsWithACard().length === 0 && !mayStand) this.asking.stop();
    else this.asking.start();
  }

  /**
   * A push tells of a call, and its channel tells of the same one to whoever comes onto it: two cards would be two
   * people in need. Gives since when the earlier word has waited.
   */
  private takeBackTheEarlierWordOf(call: AppAlert): Date | undefined {
    if (call.kind !== 'emergency' || call.messageId > 0) return undefined;
    const caller = call.actorUserId || call.wakeId;
    const earlier = this.told.get(caller);
    // The server's list may bring an old call last.
    if (earlier && Number(call.wakeId) < Number(earlier.wakeId)) return undefined;
    this.told.set(caller, call);
    // The one on their own channel has no number, and goes on whatever is listed of another.
    const goesOn = earlier && parseInteger(earlier.wakeId) === null && earlier.channelId !== call.channelId;
    if (!earlier?.wakeId || goesOn) return undefined;
    const waited = this.waiting.find(({ alert }) => alert.wakeId === earlier.wakeId);
    this.drop(earlier.wakeId);
    AppNotifications.instance.takeBack(cardKeyOf(earlier.wakeId));
    return waited?.since;
  }

  /** Who calls for help. The other emergencies are alarms of the branch, which come with a message. */
  private get calls(): AppAlert[] {
    return this.waiting.map(({ alert }) => alert).filter(({ kind }) => kind === 'emergency');
  }

  private show(isDue: (one: { since: Date }) => boolean): void {
    if (appLifecycle.value !== 'resumed') return;
    const due = this.waiting.filter(isDue);
    this.waiting = this.waiting.filter((one) => !due.includes(one));
    for (const { alert, since } of due) this.showCard(alert, since);
  }

  private showCard(alert: AppAlert, since?: Date): void {
    this.cards.set(alert.wakeId, { alert, words: whoCallsAndWhere(alert) });
    showCardOf(alert, since);
    void sayWhenTheyCalled(this.visit, alert, since);
  }
}
