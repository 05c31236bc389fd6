/*
 * Checks the list of open modals without drawing any: which kind a width gives, what a back press
 * takes away, and what stays when the page changes. The content is always null, since only
 * `openModals` and the promises are looked at. Each test closes what it opened, because the list
 * is shared by the module.
 */
import { afterEach, expect, it, vi } from 'vitest';
import {
  type CloseModal,
  dismissTopModal,
  openModals,
  showAdaptiveModal,
  showModalsOf,
  showSheetOrDialog,
} from './modals.ts';

/**
 * Stands in for the few globals that measuring a window needs, so that no DOM has to be there.
 */
function windowOf(innerWidth: number): void {
  vi.stubGlobal('window', { innerWidth, innerHeight: 800 });
  vi.stubGlobal('document', {});
  vi.stubGlobal('getComputedStyle', () => ({ fontSize: '16px' }));
}

afterEach(() => void vi.unstubAllGlobals());

it.each([
  [599, 'sheet'],
  [600, 'dialog'],
])('on a window %i wide a modal is a %s', async (width, kind) => {
  windowOf(width);
  let close: CloseModal<string> = () => {};
  const answer = showAdaptiveModal<string>((end) => {
    // Runs before `showAdaptiveModal` returns, so `close` is the real one by the time it is called
    // below.
    close = end;
    return null;
  });
  expect(openModals.value.map((modal) => modal.kind)).toEqual([kind]);
  close('yes');
  // A second answer changes nothing: the modal has left the list, and a promise keeps its first
  // result.
  close('no');
  expect(await answer).toBe('yes');
  expect(openModals.value).toEqual([]);
});

it('takes one modal away with each back press, and none that holds the app', async () => {
  let release: CloseModal<void> = () => {};
  const lower = showSheetOrDialog(() => null);
  const holding = showSheetOrDialog(
    (close) => {
      release = close;
      return null;
    },
    { dismissible: false },
  );
  // True although nothing closes: the press was meant for the modal on top, and must not reach
  // what lies under it.
  expect(dismissTopModal()).toBe(true);
  expect(openModals.value).toHaveLength(2);
  release();
  await holding;
  expect(dismissTopModal()).toBe(true);
  expect(await lower).toBeUndefined();
  expect(dismissTopModal()).toBe(false);
});

it('keeps one that outlasts its page as it is, so that it is not drawn anew', () => {
  showModalsOf('call', () => false);
  void showSheetOrDialog(() => null);
  const [before] = openModals.value;
  showModalsOf('talk', (page) => page === 'call');
  // `showModalsOf` moves the modal from “call” to “talk” by changing its `page` in place, so the
  // object stays the same one.
  expect(openModals.value[0]).toBe(before);
  expect(dismissTopModal()).toBe(true);
});
