import type { ComponentType, SVGProps } from 'react';
import { BehaviorSubject, merge, skip } from 'rxjs';
import { Counter } from '../../Counter.ts';
import { ago } from '../../host/ago.ts';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';

export type AppToastType = 'info' | 'success' | 'warning' | 'error';
export type AppToastPriority = keyof typeof rank;
export type AppToastIcon = ComponentType<SVGProps<SVGSVGElement>>;

/** What a card tells of, where the person may hear of it in other ways too. */
export interface ToastNews {
  /** They have: the card goes, be it on screen or waiting. */
  readonly isKnown: () => boolean;
  /** The card has stood for its whole time, or was put away by hand. */
  readonly wasSeen?: () => void;
  /** By its ✕. `wasSeen` comes as well, once the card has gone. */
  readonly wasPutAway?: () => void;
}

export interface ToastOptions {
  type?: AppToastType | undefined;
  title?: string | undefined;
  icon?: AppToastIcon | undefined;
  /** Toasts with the same key tell of the same event and share one card. */
  dedupeKey?: string | undefined;
  /**
   * Whose message or call it is, also where another one goes by the same name. Those that wait take turns by sender, and
   * each message has a card of its own.
   */
  from?: string | undefined;
  priority?: AppToastPriority | undefined;
  /** Of an emergency: the higher it is, the later that came. A card takes the place of those with a lower one. */
  emergencyNumber?: number | undefined;
  /**
   * What anybody may read on a locked phone: true for the toast as it is, with its button. Without it, the toast waits
   * until somebody unlocks.
   */
  whenLocked?: string | true | undefined;
  /** How long the card stays, in milliseconds, before its priority lengthens that. */
  duration?: number | undefined;
  /**
   * It is still news when the person comes back, however late that is. So is what went wrong, unless this says that it was
   * true for the moment only: what could become untrue by then is taken back.
   */
  waitsForThem?: boolean | undefined;
  /** Such a card waits for them until it is seen, or known. */
  news?: ToastNews | undefined;
  /**
   * For what a change of account itself brings about: its card is not cleared away with the others. One that also waits may
   * be read by the next person on a shared phone.
   */
  outlastsTheAccount?: boolean | undefined;
  actionLabel?: string | undefined;
  onAction?: (() => void) | undefined;
}

export interface ToastData {
  readonly id: number;
  readonly key: string;
  readonly from: string | undefined;
  readonly message: string;
  readonly title: string | undefined;
  readonly whenLocked: string | true | undefined;
  readonly type: AppToastType;
  readonly priority: AppToastPriority;
  readonly emergencyNumber: number | undefined;
  readonly icon: AppToastIcon | undefined;
  readonly duration: number;
  /** When the event happened last. */
  readonly happenedAt: number;
  readonly waitsForThem: boolean;
  readonly news: ToastNews | undefined;
  readonly outlastsTheAccount: boolean;
  readonly action: { readonly label: string; readonly run: () => void } | undefined;
  /** How often the event has happened. Each time, the card on screen stays for its whole time again. */
  readonly repeatCount: Counter;
}

/** In characters. No card has room for more, and to lay out a text as long as a book stops the page for many seconds. */
const longestText = 1000;
const mostShowing = 3;
const mostWaiting = 20;
const mostSenders = 100;
/** A card waits no longer for its turn, and `longestRepeated` in `ToastCard` leaves it time for that. */
const staleAfter = 30_000;
/** Whoever had a failure before them for longer has read it, and is not told of it again hours later. */
const isReadWithin = 2000;
const quietFor = 6000;
const manyQuietKeys = 64;

/** The one order of importance: the higher is told first, makes the lower wait and is never dropped for it. */
const rank = {
  /** Who comes and goes, who is asked to come, and who raises a hand. */
  passing: 0,
  /** What others write to many. */
  low: 1,
  /** What came of something the person did, and what is written to them alone. */
  normal: 2,
  /** What went wrong, and who calls. */
  high: 3,
  /** What an operator has to say to everybody. */
  urgent: 4,
  /** Somebody needs help, or nobody hears this person any more. */
  critical: 5,
} as const;

const { locked: isLocked } = ThePhoneIsLocked.instance;

const isNews = ({ news }: ToastData) => !news?.isKnown();

/** Of what somebody says in passing, one card at a time: whoever writes much would cover the page. */
const isSaidByTheSame = (a: ToastData, b: ToastData) =>
  a.from !== undefined && a.from === b.from && !a.waitsForThem && !b.waitsForThem;

/** Whatever has none makes way for nobody else's emergency. */
const numberOf = ({ emergencyNumber = Number.MAX_SAFE_INTEGER }: ToastData) => emergencyNumber;

/** What has `news` may be a call that still rings. */
const isAFailure = ({ priority, news }: ToastData) => priority === 'high' && !news;

/**
 * Tells the person what came of something, in short cards over every page. Few at a time, the important
 * ones first; an event that repeats itself is one card with a count and its latest words, and one just dismissed
 * stays quiet until they press something.
 */
export class AppNotifications {
  static readonly instance = new AppNotifications();

  /** The cards on screen, the oldest first. */
  readonly showing = new BehaviorSubject<readonly ToastData[]>([]);
  /** When each of them came up. */
  private shownAt: ReadonlyMap<ToastData, number> = new Map();
  private waiting: ToastData[] = [];
  /** Whose messages have been on screen, the latest last. */
  private hadTheirTurn: readonly string[] = [];
  private limits: readonly { readonly most: number }[] = [];
  /**
   * Since when they call for help; zero once they have read of its end. What went wrong before waits until then: "No answer
   * came" would pass for news of their call.
   */
  inDistressSince = 0;
  /** How many may be on screen. */
  readonly most = new BehaviorSubject(mostShowing);
  private readonly wentAt = new Map<string, number>();
  /** What has happened again and again, and when its card went last. Nothing once a lesser card has had its time. */
  private toldOften: { readonly card: ToastData; readonly at: number } | undefined;
  private readonly suppressed = new Map<string, number>();
  private pressedAt = Number.NEGATIVE_INFINITY;
  private hosts = 0;
  private nextId = 0;
  /** Those whose cards fade out. One that happens again meanwhile is another toast, and stays. */
  private readonly leaving = new WeakSet<ToastData>();

  constructor() {
    this.showing.subscribe((showing) => {
      this.shownAt = new Map(showing.map((toast) => [toast, this.shownAt.get(toast) ?? Date.now()]));
    });
  }

  /** Those on screen, and those that wait. */
  get cards(): readonly ToastData[] {
    return [...this.showing.value, ...this.waiting];
  }

  show(message: string, options: ToastOptions = {}): void {
    const { type = 'info', duration = 4000, actionLabel, onAction } = options;
    const text = message.trim().slice(0, longestText);
    if (!text || this.hosts === 0 || options.news?.isKnown()) return;
    const id = this.nextId++;
    const key = options.dedupeKey?.trim() || (options.from === undefined ? text : `message:${id}`);
    const priority = options.priority ?? (type === 'warning' || type === 'error' ? 'high' : 'normal');

    // Two messages in the same words are two.
    const isMessage = ({ news, from, priority }: ToastOptions | ToastData) =>
      news?.wasSeen || (from !== undefined && priority !== 'critical');
    const isInTheSameWords = (toast: ToastData) =>
      toast.message === text && toast.from === options.from && !isMessage(toast) && !isMessage(options);
    const same =
      this.showing.value.find((toast) => toast.key === key) ??
      this.showing.value.find(isInTheSameWords) ??
      this.waiting.find((toast) => toast.key === key || isInTheSameWords(toast));
    const unseen = this.suppressed.get(key) ?? 0;
    if (!same && priority !== 'critical' && this.isQuiet(key)) {
      this.suppressed.set(key, unseen + 1);
      return;
    }
    this.suppressed.delete(key);
    const toast: ToastData = {
      id,
      key,
      from: options.from,
      message: text,
      title: options.title?.trim() || undefined,
      whenLocked: options.whenLocked,
      type,
      priority,
      emergencyNumber: options.emergencyNumber,
      icon: options.icon,
      duration,
      happenedAt: Date.now(),
      waitsForThem: options.waitsForThem ?? (options.news !== undefined || rank[priority] >= rank.high),
      news: options.news,
      outlastsTheAccount: options.outlastsTheAccount ?? false,
      action: actionLabel && onAction ? { label: actionLabel, run: onAction } : undefined,
      repeatCount: new Counter(unseen + 1),
    };
    if (same) this.repeat(same, toast);
    else this.admit(toast);
  }

  info(message: string, options: Omit<ToastOptions, 'type'> = {}): void {
    this.show(message, { ...options, type: 'info' });
  }

  success(message: string, options: Omit<ToastOptions, 'type'> = {}): void {
    this.show(message, { ...options, type: 'success' });
  }

  warning(message: string, options: Omit<ToastOptions, 'type'> = {}): void {
    this.show(message, { ...options, type: 'warning' });
  }

  error(message: string, options: Omit<ToastOptions, 'type'> = {}): void {
    this.show(message, { ...options, type: 'error' });
  }

  /** For what nobody may miss: displaced by a later emergency only, never dropped or kept quiet, read on a locked phone. */
  critical(
    message: string,
    dedupeKey: string,
    options: Pick<
      ToastOptions,
      'emergencyNumber' | 'from' | 'icon' | 'news' | 'outlastsTheAccount' | 'actionLabel' | 'onAction'
    > = {},
  ): void {
    this.show(message, { whenLocked: true, ...options, dedupeKey, type: 'error', priority: 'critical' });
  }

  /** Whoever presses something is told what comes of it, also where the same was said a moment ago. */
  somethingWasPressed(): void {
    this.pressedAt = Date.now();
    this.wentAt.clear();
  }

  /** The event is over: should it happen again, that is news. */
  resolve(dedupeKey: string): void {
    this.wentAt.delete(dedupeKey.trim());
    this.suppressed.delete(dedupeKey.trim());
  }

  /** What was said of the event is no longer true: its card goes, on screen or waiting. */
  takeBack(dedupeKey: string): void {
    const key = dedupeKey.trim();
    const isOther = (toast: ToastData) => toast.key !== key;
    this.waiting = this.waiting.filter(isOther);
    if (!this.showing.value.every(isOther)) this.promoteFromQueue(this.showing.value.filter(isOther));
    this.resolve(key);
  }

  /** The same event in better words, wherever its card is. */
  reword(dedupeKey: string, inBetterWords: (message: string) => string): void {
    const needsThem = ({ key, message }: ToastData) =>
      key === dedupeKey && inBetterWords(message) !== message;
    const reworded = (toast: ToastData) =>
      needsThem(toast) ? { ...toast, message: inBetterWords(toast.message) } : toast;
    this.waiting = this.waiting.map(reworded);
    // A reworded card is a new object, which has its whole time on screen again.
    if (this.showing.value.some(needsThem)) this.showing.next(this.showing.value.map(reworded));
  }

  clear(): void {
    this.waiting = this.waiting.filter((toast) => toast.outlastsTheAccount);
    this.wentAt.clear();
    this.suppressed.clear();
    this.promoteFromQueue(this.showing.value.filter((toast) => toast.outlastsTheAccount));
  }

  /** Its card has had its time on screen, or was put away, and fades out. */
  leaves(toast: ToastData): void {
    this.leaving.add(toast);
  }

  /** A card has gone. */
  remove(id: number): void {
    const gone = this.showing.value.find((toast) => toast.id === id);
    if (!gone) return;
    // First, since whoever hears of it may show another card.
    this.showing.next(this.showing.value.filter((toast) => toast !== gone));
    gone.news?.wasSeen?.();
    const { from, priority } = gone;
    if (gone.repeatCount.value > 2) this.toldOften = { card: gone, at: Date.now() };
    else if (priority !== 'critical') this.toldOften = undefined;
    if (from !== undefined)
      this.hadTheirTurn = [...this.hadTheirTurn.filter((one) => one !== from), from].slice(-mostSenders);
    if (ago(gone.happenedAt) <= ago(this.pressedAt)) this.wentAt.set(gone.key, Date.now());
    this.forgetExpiredQuietKeys();
    this.promoteFromQueue(this.showing.value);
  }

  /** First, or a new card would send one that fades out back into the queue. */
  private removeThoseThatLeave(): void {
    for (const toast of this.showing.value) if (this.leaving.has(toast)) this.remove(toast.id);
  }

  /** Toasts raised while no host draws them are dropped. Returns how the host takes its leave. */
  hostIsPresent(): () => void {
    this.hosts++;
    const seeing = merge(appLifecycle.pipe(skip(1)), isLocked.pipe(skip(1))).subscribe(() =>
      this.lookAgain(),
    );
    return () => {
      this.hosts--;
      seeing.unsubscribe();
    };
  }

  /** For a page that must be read: no more cards at a time lie over it. Gives how that ends. The smallest limit counts. */
  showAtMost(most: 0 | 1 | 2): () => void {
    const limit = { most };
    this.limitBy([...this.limits, limit]);
    return () => this.limitBy(this.limits.filter((one) => one !== limit));
  }

  private limitBy(limits: readonly { readonly most: number }[]): void {
    this.limits = limits;
    this.most.next(Math.min(mostShowing, ...limits.map(({ most }) => most)));
    this.lookAgain();
  }

  /**
   * For when the person sees or knows more, or less, than before. What can't be seen any more waits, and stays for its
   * whole time once it can.
   */
  lookAgain(): void {
    this.removeThoseThatLeave();
    const showing = this.showing.value;
    const stay = showing
      .filter((toast) => this.canBeSeen(toast) && isNews(toast))
      .toSorted((a, b) => this.byRank(a, b))
      .slice(0, this.most.value);
    const back = showing.filter((toast) => !stay.includes(toast)).map((toast) => this.asItWasRead(toast));
    this.waiting = [...back, ...this.waiting];
    this.promoteFromQueue(showing.filter((toast) => stay.includes(toast)));
  }

  private canBeSeen(toast: ToastData): boolean {
    if (isAFailure(toast) && toast.happenedAt < this.inDistressSince) return false;
    return appLifecycle.value === 'resumed' && (!isLocked.value || toast.whenLocked !== undefined);
  }

  private asItWasRead(toast: ToastData): ToastData {
    const wasRead = isAFailure(toast) && ago(this.shownAt.get(toast) ?? Date.now()) > isReadWithin;
    return wasRead ? { ...toast, waitsForThem: false } : toast;
  }

  /** On screen the card stays where it is. What it said of the same event may be true no longer. */
  private repeat(card: ToastData, toast: ToastData): void {
    const { id, key, repeatCount } = card;
    const { happenedAt } = toast;
    const waitsForThem = card.waitsForThem || toast.waitsForThem;
    const isLater = (toast.emergencyNumber ?? 0) > numberOf(card);
    const isTheSame = key === toast.key || isLater;
    const now = isTheSame ? { ...toast, id, repeatCount } : { ...card, happenedAt, waitsForThem };
    if (this.waiting.includes(card)) {
      this.waiting = this.waiting.filter((other) => other !== card);
      this.admit(now);
    } else this.showing.next(this.showing.value.map((other) => (other === card ? now : other)));
    repeatCount.countUp();
  }

  private admit(toast: ToastData): void {
    if (this.showing.value.length >= this.most.value) this.removeThoseThatLeave();
    const showing = this.showing.value;
    if (!this.canBeSeen(toast)) this.enqueue(toast);
    else if (this.hasRoomFor(toast, showing)) this.showing.next([...showing, toast]);
    else {
      const theirs = showing.filter((other) => isSaidByTheSame(other, toast));
      const displaced = (theirs.length > 0 ? theirs : showing)
        .filter((other) => this.makesWayFor(toast, other))
        .toSorted((a, b) => this.byRank(b, a))[0];
      this.enqueue(displaced ? this.asItWasRead(displaced) : toast);
      const others = showing.filter((other) => other !== displaced);
      // Told also where the same cards stay: what waits now may make one of them outdated.
      this.showing.next(displaced ? [...others, toast] : others);
    }
  }

  /** Its sender has gone on writing, and nobody else waits. What matters less comes after them anyway. */
  isOutdated(toast: ToastData): boolean {
    const next = this.waiting.filter((other) => this.rankOf(other) >= this.rankOf(toast));
    return next.length > 0 && next.every((other) => isSaidByTheSame(other, toast));
  }

  private enqueue(toast: ToastData): void {
    this.waiting.push(toast);
    if (this.waiting.length <= mostWaiting) return;
    const mayGo = this.waiting.filter(({ priority }) => priority !== 'critical');
    // Whoever writes much loses their own messages, and nobody else's. Their calls for help don't count.
    const waitingFrom = ({ from }: ToastData) =>
      from === undefined ? 1 : mayGo.filter((other) => other.from === from).length;
    const dropped = mayGo.toSorted((a, b) => this.byRank(b, a) || waitingFrom(b) - waitingFrom(a))[0];
    this.waiting = this.waiting.filter((other) => other !== dropped);
  }

  /** What waits never has the key of a card on screen: a repeat is counted there and makes no new toast. */
  private promoteFromQueue(showing: readonly ToastData[]): void {
    const fresh = this.waiting.filter(
      (toast) => isNews(toast) && (toast.waitsForThem || ago(toast.happenedAt) <= staleAfter),
    );
    const inTheirOrder = fresh
      .filter((toast) => this.canBeSeen(toast))
      // The latest emergency goes first. Any other card that made way comes back before what has happened since.
      .toSorted(
        (a, b) =>
          this.turnOf(b) - this.turnOf(a) ||
          numberOf(b) - numberOf(a) ||
          this.lastTurnOf(a) - this.lastTurnOf(b) ||
          a.id - b.id,
      );
    const then = [...showing];
    for (const toast of inTheirOrder) if (this.hasRoomFor(toast, then)) then.push(toast);
    this.waiting = fresh.filter((toast) => !then.includes(toast));
    this.showing.next(then);
  }

  private hasRoomFor(toast: ToastData, showing: readonly ToastData[]): boolean {
    return showing.length < this.most.value && !showing.some((other) => isSaidByTheSame(other, toast));
  }

  private makesWayFor(toast: ToastData, other: ToastData): boolean {
    const isHigher = this.rankOf(toast) - this.rankOf(other);
    return isHigher > 0 || (isHigher === 0 && numberOf(other) < (toast.emergencyNumber ?? 0));
  }

  private byRank(a: ToastData, b: ToastData): number {
    return this.rankOf(b) - this.rankOf(a) || numberOf(b) - numberOf(a);
  }

  /** What they have just read over and over lets another card go first, be it a call for help. */
  private rankOf({ priority, message, from }: ToastData): number {
    const often = this.toldOften;
    const isOldNews =
      often?.card.message === message && often.card.from === from && ago(often.at) < staleAfter;
    return isOldNews ? -1 : rank[priority];
  }

  /** What went wrong while they were away holds back nothing new. */
  private turnOf(toast: ToastData): number {
    const isLongAgo = isAFailure(toast) && ago(toast.happenedAt) > staleAfter;
    return isLongAgo ? rank.passing : this.rankOf(toast);
  }

  /** Below zero for whoever has had none. */
  private lastTurnOf({ from }: ToastData): number {
    return from === undefined ? -1 : this.hadTheirTurn.indexOf(from);
  }

  private isQuiet(key: string): boolean {
    return ago(this.wentAt.get(key) ?? Number.NEGATIVE_INFINITY) < quietFor;
  }

  private forgetExpiredQuietKeys(): void {
    if (this.wentAt.size < manyQuietKeys) return;
    for (const key of this.wentAt.keys()) if (!this.isQuiet(key)) this.wentAt.delete(key);
    for (const key of this.suppressed.keys()) if (!this.wentAt.has(key)) this.suppressed.delete(key);
  }
}

/** The card's time on screen. Who sees no animations, or moves through the app by ear, gets twice as long. */
export function visibleFor(toast: ToastData, slower: boolean): number {
  const factor = { passing: 1, low: 1, normal: 1, high: 1.5, urgent: 2, critical: 2.5 }[toast.priority];
  const repeated = toast.repeatCount.value > 1 ? 1000 : 0;
  return toast.duration * factor * (slower ? 2 : 1) + repeated;
}
