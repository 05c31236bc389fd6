/*
 * Runs `LivingWindow` in a stubbed browser: first the handover of the lock between two windows,
 * then how long the mark of a page that was left still counts.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { LivingWindow } from './LivingWindow.ts';

const page = new EventTarget();
const reload = vi.fn();

beforeEach(() => {
  vi.stubGlobal('window', page);
  vi.stubGlobal('sessionStorage', { getItem: () => null, setItem() {}, removeItem() {} });
  vi.stubGlobal('location', { reload });
  vi.stubGlobal('navigation', new EventTarget());
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it('begins only when the page before it has gone, which takes a while on a slow network', async () => {
  const [first, second] = [new LivingWindow(), new LivingWindow()];
  await first.open();
  const opening = second.open();
  await vi.waitFor(() => expect(second.where.value).toEqual({ elsewhere: null }));
  void second.bringItHere();
  // Longer than the 2,000 ms allowed for a first answer: `{ runs: null }` came in time, and after
  // it `takeOver` waits up to 10,000 ms for `left`.
  await new Promise((resolve) => setTimeout(resolve, 2_500));
  expect([reload.mock.calls.length, second.where.value]).toEqual([1, { elsewhere: null }]);
  // Only the living first window listens for this. It says `left`, and the second then steals the
  // lock.
  page.dispatchEvent(new Event('pagehide'));
  await opening;
  expect([reload.mock.calls.length, second.where.value]).toEqual([1, 'here']);
});

it.each([
  ['a moment ago', 1, [true, false]],
  ['long ago', 11, [false, false]],
  ['never', Number.POSITIVE_INFINITY, [false, false]],
])(
  'is where it was when its page was left %s, and not for whoever is let in later',
  async (_when, minutes, is) => {
    const mark = Number.isFinite(minutes) ? String(Date.now() - minutes * 60_000) : null;
    vi.stubGlobal('sessionStorage', { getItem: () => mark, removeItem() {} });
    const locks = {
      request: async (_name: string, _how: object, take: (lock: object) => unknown) => take({}),
    };
    vi.stubGlobal('navigator', { locks });
    const here = new LivingWindow();
    await here.open();
    const atOnce = here.isLoadedAgain;
    // One minute and these ten make eleven, past the limit of ten, so the getter turns false
    // without another `open`.
    vi.setSystemTime(Date.now() + 600_000);
    expect([atOnce, here.isLoadedAgain]).toEqual(is);
  },
);
