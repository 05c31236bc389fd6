// @vitest-environment jsdom
import { BehaviorSubject } from 'rxjs';
import { expect, it } from 'vitest';
import { type AppLifecycle, appLifecycle, followThePage } from './appLifecycle.ts';

function show(visibility: DocumentVisibilityState): void {
  // The property is laid over the document's own, and has to be configurable so that the next call
  // can define it again.
  Object.defineProperty(document, 'visibilityState', { value: visibility, configurable: true });
  document.dispatchEvent(new Event('visibilitychange', { bubbles: true }));
}

it('follows the page out of sight, away for good, and back from the browser’s cache', () => {
  show('visible');
  const states: string[] = [];
  appLifecycle.subscribe((state) => states.push(state));
  const onAPhone = new BehaviorSubject<AppLifecycle>('resumed');
  // A second follower on the same window, with the phone's word for out of sight; `appLifecycle`
  // has followed it since its import.
  followThePage(window, onAPhone, 'paused');

  show('hidden');
  expect(onAPhone.value).toBe('paused');
  show('visible');
  window.dispatchEvent(new Event('pagehide'));
  // After 'pagehide' neither this change nor the next is looked at, so the state stays 'detached'.
  show('hidden');
  // On a phone the host has said so, and Chromium tells of a change all the same.
  show('visible');
  expect(states.at(-1)).toBe('detached');
  // 'pageshow' looks at the page again whatever the state was, and finds it visible.
  window.dispatchEvent(new Event('pageshow'));

  expect(states).toEqual(['resumed', 'hidden', 'resumed', 'detached', 'resumed']);
});
