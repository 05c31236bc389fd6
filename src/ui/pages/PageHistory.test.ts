// @vitest-environment jsdom
import { createBrowserRouter } from 'react-router';
import { expect, it, vi } from 'vitest';
import { followPages } from './followPages.ts';
import { Pages } from './Pages.ts';
import { pushPage } from './pushPage.ts';

it('leads Back to no page that was replaced while another lay over it', async () => {
  const paths = ['/', '/first', '/replaced', '/in_its_place'];
  followPages(
    () => createBrowserRouter(paths.map((path) => ({ path }))),
    () => ({}),
  );
  await Pages.goTo('/first');
  await Pages.goTo('/replaced');
  let close = () => {};
  void pushPage((end) => {
    close = end;
    return null;
  });
  // The pushed page has a blank entry above that of “/replaced”. The history has to step down from
  // it before the router replaces, or only the blank one would be replaced and “/replaced” would
  // still lie below.
  await Pages.goTo('/in_its_place', { replace: true });
  close();
  expect(Pages.address).toBe('/in_its_place');
  history.back();
  // A browser goes back some time after the call, so the address is asked for until it fits.
  await vi.waitFor(() => expect(Pages.address).toBe('/first'));
});
