import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { LivingWindow } from './LivingWindow.ts';

const page = new EventTarget();
const reload = vi.fn();

beforeEach(() => {
  vi.stubGlobal('window', page);
  vi.stubGlobal('sessionStorage', { getItem: () => null, setItem() {}, removeItem() {} });
  vi.stubGlobal('location', { reload });
});
afterEach(() => void vi.unstubAllGlobals());

it('begins only when the page before it has gone, which takes a while on a slow network', async () => {
  const [first, second] = [new LivingWindow(), new LivingWindow()];
  await first.open();
  const opening = second.open();
  await vi.waitFor(() => expect(second.where.value).toEqual({ elsewhere: null }));
  void second.bringItHere();
  await new Promise((resolve) => setTimeout(resolve, 2_500));
  expect([reload.mock.calls.length, second.where.value]).toEqual([1, { elsewhere: null }]);
  page.dispatchEvent(new Event('pagehide'));
  await opening;
  expect([reload.mock.calls.length, second.where.value]).toEqual([1, 'here']);
});
