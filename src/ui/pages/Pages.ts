import type { DataRouter, RouterState } from 'react-router';
import { BackStops } from '../layout/BackStops.ts';
import { dismissAllModals } from '../layout/modals.ts';
import { type AddressedPage, dismissPushedPages, openPages, setOpenPages } from './openPages.ts';
import { framePath, type PageRoute } from './PageRoute.ts';

/** Undefined for a page that takes the frame's place, such as the sign-in. */
export type RouteOf = (path: string) => Pick<PageRoute, 'slides' | 'opensByItself'> | undefined;

interface FollowOptions {
  routeOf?: RouteOf;
  /** Goes to the address before this one, or to the frame where there is none. Not a back press: nobody is asked. */
  stepBack?: () => Promise<void>;
  /** Which way the person last went through the history. */
  wentForward?: () => boolean;
}

let followed: { router: DataRouter; stepBack: () => Promise<void> } | undefined;

function app() {
  if (!followed) throw new Error('There are no pages before there is a router.');
  return followed;
}

/** The pages of the app, for code without a screen. One without an address opens with `pushPage`. */
export const Pages = {
  /** The path of the topmost page that has one. */
  get address(): string {
    return app().router.state.location.pathname;
  },

  /** The page in front: its path, or the name it was pushed with. */
  get top(): string | undefined {
    const top = openPages.value.at(-1);
    return top?.kind === 'pushed' ? top.name : Pages.address;
  },

  /**
   * Brings the person to a page. One that is open already comes to the front as it is. Going to the frame closes all
   * that lies over it. `replace` takes the page of the present address away, so that Back doesn't lead there.
   */
  async goTo(to: string, options: { state?: unknown; replace?: boolean } = {}): Promise<void> {
    const { router } = app();
    const { pathname, search, key } = router.state.location;
    const isThere = to === pathname + search && router.state.navigation.state === 'idle';
    if (!isThere) return router.navigate(to, to === framePath ? { ...options, replace: true } : options);
    const page = openPages.value.find((one) => one.key === key);
    if (page) setOpenPages([...openPages.value.filter((one) => one !== page), page]);
    else dismissPushedPages();
  },

  /** Closes the page of this path, if that is the present address. What was pushed over it stays. */
  async leave(path: string): Promise<void> {
    if (Pages.address === path) await app().stepBack();
  },

  /** What a back press does, short of reaching the frame. False when there was nothing to close. */
  back(): boolean {
    if (BackStops.offer()) return true;
    const top = openPages.value.at(-1);
    if (top?.kind === 'pushed') top.dismiss();
    else if (top) void Pages.leave(top.path);
    return top !== undefined;
  },

  /** Nothing stays that was opened for an account that has gone. The guard sees to the present address. */
  closeAll(): void {
    dismissAllModals();
    dismissPushedPages();
    setOpenPages(openPages.value.slice(-1));
  },

  /** Called where the router is made. */
  follow(router: DataRouter, options: FollowOptions = {}): void {
    const { wentForward, stepBack = () => router.navigate(-1) } = options;
    const routeOf: RouteOf = options.routeOf ?? (() => ({}));
    followed = { router, stepBack };
    let before: RouterState['location'] | undefined;

    const hear = ({ location, historyAction }: RouterState) => {
      const left = before;
      const { key, pathname: path } = location;
      if (key === left?.key && path === left.pathname) return;
      before = location;
      const isPop = historyAction === 'POP';
      const route = routeOf(path);
      const isGround = !route || path === framePath;
      const groundChanges = !route || (left !== undefined && !routeOf(left.pathname));
      if (groundChanges) dismissAllModals();
      if (groundChanges || (isGround && !isPop)) dismissPushedPages();

      const pages = openPages.value;
      const upTo = (last: number) => pages.filter(({ kind }, at) => at <= last || kind === 'pushed');
      const known = pages.findIndex((page) => page.key === key);
      if (isGround || known >= 0) return setOpenPages(upTo(isGround ? -1 : known));

      const { slides = false, opensByItself = false } = route;
      const page: AddressedPage = { kind: 'addressed', key, path, slides, opensByItself };
      if (isPop && !wentForward?.()) return setOpenPages([page, ...upTo(-1)]);
      const replaced = historyAction === 'REPLACE' ? left?.key : undefined;
      setOpenPages([...pages.filter((one) => one.key !== replaced), page]);
    };
    hear(router.state);
    router.subscribe(hear);
  },
};
