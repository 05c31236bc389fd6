/*
 * Checks which sheets `setOpenPages` keeps, hides or ends as pushed pages come and go. `open`
 * pushes a page and hands back its close function, `ask` shows a labelled sheet and notes in
 * `ended` when it settles, and `shown` reads what is visible now. Settling takes a microtask, so
 * the tests await before they read `ended`.
 */
import { afterEach, expect, it } from 'vitest';
import { type DialogOptions, dismissAllModals, openModals, showDialog } from '../layout/modals.ts';
import { dismissPushedPages } from './openPages.ts';
import { pushPage } from './pushPage.ts';

const ended: string[] = [];
afterEach(async () => {
  dismissPushedPages();
  dismissAllModals();
  // Lets the sheets just dismissed write to `ended` first, or their labels would leak into the
  // next test.
  await Promise.resolve();
  ended.length = 0;
});

const ask = (label: string, options: DialogOptions = {}) =>
  void showDialog(() => null, { label, ...options }).then(() => ended.push(label));
const shown = () => openModals.value.map(({ options }) => options.label);

function open(options: { opensByItself?: boolean } = {}): () => void {
  let shut = () => {};
  void pushPage((close) => {
    shut = close;
    return null;
  }, options);
  return shut;
}

it('keeps a sheet under pages that open by themselves, and shows it again with its own page only', async () => {
  ask('profile');
  const endTheCall = open({ opensByItself: true });
  ask('why not');
  const endTheSos = open({ opensByItself: true });
  expect(shown()).toEqual([]);
  endTheSos();
  expect(shown()).toEqual(['why not']);
  endTheCall();
  await Promise.resolve();
  expect([shown(), ended]).toEqual([['profile'], ['why not']]);
});

it('keeps the question whether somebody needs help when the call under it ends', async () => {
  const endTheCall = open({ opensByItself: true });
  ask('help', { outlastsItsPage: true });
  endTheCall();
  await Promise.resolve();
  expect([shown(), ended]).toEqual([['help'], []]);
  open();
  await Promise.resolve();
  expect([shown(), ended]).toEqual([[], ['help']]);
});

it('ends a sheet with its page, and when the person goes on to another', async () => {
  const leave = open();
  ask('below');
  const endTheCall = open({ opensByItself: true });
  // The closed page lies under the call, so the front doesn't change: 'below' ends because its own
  // page's key is gone.
  leave();
  ask('above');
  open();
  await Promise.resolve();
  expect([shown(), ended]).toEqual([[], ['below', 'above']]);
  endTheCall();
  expect(shown()).toEqual([]);
});
