import type { Shell } from '../account/visit/Shell.ts';

/**
 * Brings the person to a page that they did not open themselves. One that is open already stays as it is: the talk page
 * would begin anew, and end what is being said. And nobody goes back to a countdown that is over.
 */
export async function goTo(router: Shell['router'], page: string): Promise<void> {
  const { pathname } = router.state.location;
  if (pathname !== page) await router.navigate(page, { replace: pathname === '/sos' });
}
