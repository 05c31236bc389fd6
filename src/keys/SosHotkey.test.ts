// @vitest-environment jsdom
import type { Subscription } from 'rxjs';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { captureKeyPresses } from './captureKeyPresses.ts';
import { SosHotkey } from './SosHotkey.ts';

/**
 * One mock serves both tests, so beforeEach clears its calls.
 */
const openSOS = vi.fn();
let store: SharedPrefsStorageService;
let listening: Subscription;

beforeEach(async () => {
  document.body.innerHTML = '<p>Dock</p><input>';
  store = await memoryPrefs();
  // Listening starts before any key is stored, which works because the store is read at each
  // press.
  listening = SosHotkey.listen({ store, isTalkPageOpen: () => false, openSOS });
  await store.setBoolValue('sos_hotkey_enabled', true);
  await store.setIntValue('sos_hotkey_code', 47);
  vi.useFakeTimers();
  openSOS.mockClear();
});
afterEach(() => {
  // Both tests share one window; a listener left behind would answer the next test's presses too.
  listening.unsubscribe();
  vi.useRealTimers();
});

const down = (more: KeyboardEventInit = {}, on = 'p') =>
  document
    .querySelector(on)
    ?.dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyS', bubbles: true, cancelable: true, ...more }));

it('calls for help at most every two seconds, and not again for a key that stays down', () => {
  down();
  // At 1999 ms the second press falls inside the 2000 ms throttle and is dropped. One millisecond
  // later the window is over, but the repeat is filtered out before the throttle, so it neither
  // calls nor starts a new window, and the press after it counts.
  vi.advanceTimersByTime(1999);
  down();
  vi.advanceTimersByTime(1);
  down({ repeat: true });
  expect(openSOS).toHaveBeenCalledOnce();
  down();
  expect(openSOS).toHaveBeenCalledTimes(2);
});

it('leaves the key to whoever types, learns a key, scrolls or has switched it off', async () => {
  down({}, 'input');
  down({ ctrlKey: true });
  const learned = vi.fn();
  const learning = captureKeyPresses().subscribe(learned);
  down();
  learning.unsubscribe();
  expect(learned).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ keyCode: 47 }));
  await store.setIntValue('sos_hotkey_code', 25);
  down({ code: 'Space' });
  // Back to the key that down() sends, so that only the switch can silence the last press.
  await store.setIntValue('sos_hotkey_code', 47);
  await store.setBoolValue('sos_hotkey_enabled', false);
  down();
  expect(openSOS).not.toHaveBeenCalled();
});
