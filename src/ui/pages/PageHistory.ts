import type { DataRouter, RouterNavigateOptions, To } from 'react-router';
import { BackStops } from '../layout/BackStops.ts';
import { openPages } from './openPages.ts';
import { framePath } from './PageRoute.ts';

/** The browser says nothing of a step that it could not take. */
const stepTakesAtMost = 3_000;

/** The router's record in an entry of the history, and ours beside it. */
interface Entry {
  /** The router's count of entries. Ours are counted too. */
  readonly idx: number;
  readonly key?: string;
  /** How far it lies above the entry of its address. */
  readonly over?: number;
  readonly isFloor?: boolean;
}

const entry = (): Entry => ({ idx: 0, ...history.state });

/**
 * Keeps the browser's history in step with the open pages, and hears Back before the router does.
 *
 * Above the entry of an address lies a blank one for each page that is pushed over it. Only their number counts, so
 * pages may close in any order and none can be opened from the history. Below all lies the floor, a spare entry that
 * makes Back heard on the window's first page.
 *
 * Chromium's Back skips entries that were added without a gesture since the last Back. So the floor is laid at a
 * gesture, and a press that was used up is undone by stepping forward, never by adding an entry.
 */
export class PageHistory {
  wentForward = false;

  private router: DataRouter | undefined;
  /** The entry of the present address: its record and where it leads. */
  private address = { entry: entry(), url: location.href };
  /** Where the window stands. */
  private at = entry().idx;
  /** The last entry that is known to belong to the present address. */
  private reach = this.at;
  /** A step of our own is under way. */
  private step: ReturnType<typeof setTimeout> | undefined;
  /** The router is at work, and the history is its own. */
  private isLent = false;
  private navigations = 0;
  /** Of the navigations, those that are about to take the present address away. */
  private readonly replacements = new Set<object>();
  private isLeaving = false;
  private readonly waiting: { needsTheAddress: boolean; go: () => void }[] = [];

  /** Before the router is made: listeners hear in the order in which they came. */
  constructor() {
    window.addEventListener('popstate', (event) => {
      if (this.takes()) event.stopImmediatePropagation();
      else this.isLent = true;
      this.at = entry().idx;
      this.settle();
    });
    for (const gesture of ['click', 'keyup']) {
      window.addEventListener(gesture, () => this.layTheFloorAtAGesture(), { capture: true });
    }
  }

  /** From now on the router's navigations wait for our steps, and ours for them. */
  follow(router: DataRouter): void {
    this.router = router;
    this.noteTheAddress();
    let shown = router.state.location;
    router.subscribe(({ location }) => {
      if (location !== shown) {
        this.noteTheAddress();
        // The new page may be left while it is drawn, before the navigation has told of its end.
        this.replacements.clear();
      }
      shown = location;
      this.settleSoon();
    });
    openPages.subscribe(() => this.settleSoon());

    const { navigate, revalidate } = router;
    const lend = async (work: () => Promise<void>) => {
      this.navigations++;
      try {
        await work();
      } finally {
        this.navigations--;
        this.settleSoon();
      }
    };
    router.navigate = (to: To | number | null, options?: RouterNavigateOptions) =>
      this.whenStill(options?.replace ?? false, () => {
        if (typeof to === 'number') return history.go(to);
        if (!options?.replace) this.layTheFloor();
        const navigation = {};
        if (options?.replace) this.replacements.add(navigation);
        return lend(() => navigate(to, options)).finally(() => this.replacements.delete(navigation));
      });
    // The guard may lead elsewhere.
    router.revalidate = () => this.whenStill(false, () => lend(revalidate));
  }

  /** To the address before this one, without asking anybody. Asked twice, it still leaves one page. */
  async stepBack(): Promise<void> {
    const { key } = this.address.entry;
    await this.whenStill(true, async () => {
      if (key !== this.address.entry.key || this.isLent || this.replacements.size > 0) return;
      // Below the second entry lies the floor or nothing.
      if (this.at <= 1) return this.router?.navigate(framePath, { replace: true });
      this.isLent = true;
      history.back();
    });
  }

  /** False for a move that is the router's. */
  private takes(): boolean {
    const { idx, key, isFloor } = entry();
    if (this.step !== undefined) {
      clearTimeout(this.step);
      this.step = undefined;
      return true;
    }
    const isSameAddress = key === this.address.entry.key && location.href === this.address.url;
    this.wentForward = idx > this.at;
    // An entry without a record is not ours.
    if (!history.state || this.isLent) return false;
    if (this.wentForward) return isSameAddress;

    if (BackStops.offer()) return true;
    const top = openPages.value.at(-1);
    if (top?.kind === 'pushed') top.dismiss();
    else if (top && isFloor) void this.router?.navigate(framePath, { replace: true });
    else if (!top && this.router?.state.location.pathname === framePath) {
      this.isLeaving = !BackStops.offerToTheFrame();
    } else if (isFloor) this.isLeaving = true;
    else return false;
    return true;
  }

  /** Takes one step towards the entry where the window should stand, or lets those go on who waited for that. */
  private settle(): void {
    if (this.step !== undefined) return;
    if (this.isLeaving) this.leaveTheApp();
    else if (!this.isRoutersTurn) this.followThePages();
    if (this.step === undefined) for (const { go } of this.waiting.splice(0)) go();
  }

  private get isRoutersTurn(): boolean {
    const state = this.router?.state;
    return this.isLent || this.navigations > 0 || !state?.initialized || state.navigation.state !== 'idle';
  }

  private followThePages(): void {
    const pages = openPages.value;
    const pushed = pages.length - 1 - pages.findLastIndex(({ kind }) => kind === 'addressed');
    const over = this.waiting.some(({ needsTheAddress }) => needsTheAddress) ? 0 : pushed;
    if (over > 0) this.layTheFloor();
    const { entry, url } = this.address;
    const wanted = entry.idx + over;
    const nearest = Math.min(wanted, this.reach);
    if (nearest !== this.at) {
      this.stepTo(nearest);
      return;
    }
    while (this.at < wanted) {
      this.reach = ++this.at;
      history.pushState({ ...entry, idx: this.at, over: this.at - entry.idx }, '', url);
    }
  }

  /** All that opens and closes in one instant makes one move. */
  private settleSoon(): void {
    queueMicrotask(() => this.settle());
  }

  private whenStill(needsTheAddress: boolean, act: () => void | Promise<void>): Promise<void> {
    return new Promise((resolve) => {
      this.waiting.push({ needsTheAddress, go: () => resolve(act()) });
      this.settleSoon();
    });
  }

  private stepTo(idx: number): void {
    this.step = setTimeout(() => {
      this.step = undefined;
      this.isLeaving = false;
      // Make do with the entry that there is.
      history.replaceState({ ...this.address.entry, idx: this.at }, '', this.address.url);
      this.noteTheAddress();
      this.settle();
    }, stepTakesAtMost);
    history.go(idx - this.at);
  }

  /** Past whatever entries the app has left behind. Where nothing came before it, it stays as it is. */
  private leaveTheApp(): void {
    if (this.at > 0) {
      this.stepTo(0);
      return;
    }
    this.isLeaving = false;
    history.replaceState({ ...this.address.entry, idx: 0 }, '', this.address.url);
    this.noteTheAddress();
    history.back();
  }

  private layTheFloorAtAGesture(): void {
    if (navigator.userActivation?.isActive && this.step === undefined && !this.isLent) this.layTheFloor();
  }

  private layTheFloor(): void {
    if (this.address.entry.idx > 0 || this.at > 0) return;
    history.replaceState({ ...this.address.entry, isFloor: true }, '');
    history.pushState({ ...this.address.entry, idx: 1 }, '');
    this.noteTheAddress();
  }

  private noteTheAddress(): void {
    const { over = 0, isFloor: _, ...record } = entry();
    this.address = { entry: { ...record, idx: record.idx - over }, url: location.href };
    this.at = this.reach = record.idx;
    this.isLent = false;
  }
}
