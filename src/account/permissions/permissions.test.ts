/*
 * Checks what becomes of a device's answers: when a person is asked again or sent to the settings,
 * when the microphone is asked for, and how a browser's failures are read. The requester gets a
 * device of two functions over `status`, `answer` and `prompts`, so a test steers it by assigning
 * these halfway through. Prefs and requester are made anew for each test, as refusals are counted
 * across calls.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import type { PermissionStatus } from '../../host/channels/permissionsChannel.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { signedInPrefs } from '../signedInPrefs.fixture.ts';
import { AppPermissionRequester } from './AppPermissionRequester.ts';
import { MicrophoneReadiness } from './MicrophoneReadiness.ts';
import { PlatformPermissions } from './PlatformPermissions.ts';

let store: SharedPrefsStorageService;
let status: PermissionStatus;
/** What the person answers when they are asked; each time is counted. */
let answer: PermissionStatus;
let prompts: number;
let requester: AppPermissionRequester;

beforeEach(async () => {
  store = await signedInPrefs();
  status = 'denied';
  answer = 'denied';
  prompts = 0;
  requester = new AppPermissionRequester(store, {
    status: async () => status,
    request: async () => {
      prompts++;
      return answer;
    },
  });
});

it('does not ask a third time whoever said no twice, until they allow it by themselves', async () => {
  expect([await requester.request(), await requester.request(), await requester.request()]).toEqual([
    'denied',
    'needsSettings',
    'needsSettings',
  ]);
  // The third request ended without a prompt, and added no refusal.
  expect([prompts, requester.refusalCount]).toEqual([2, 2]);

  // `limited` passes for granted. By the next check the count is back at 0, so the request after
  // that prompts again, for the third time.
  status = 'limited';
  expect(await requester.check()).toBe('granted');
  status = 'denied';
  expect([await requester.check(), requester.refusalCount]).toEqual(['denied', 0]);
  answer = 'granted';
  expect([await requester.request(), prompts]).toEqual(['granted', 3]);
});

it('sends people to the settings where asking can change nothing', async () => {
  answer = 'permanentlyDenied';
  expect([await requester.request(), requester.refusalCount]).toEqual(['needsSettings', 0]);
  // `restricted` is seen before anything is asked: `prompts` stays at the 1 from the request
  // above.
  status = 'restricted';
  expect([await requester.request(), await requester.check(), prompts]).toEqual([
    'needsSettings',
    'needsSettings',
    1,
  ]);
});

it('asks for the microphone once, and only people who are signed in', async () => {
  vi.spyOn(PlatformPermissions, 'status').mockResolvedValue('denied');
  expect(await MicrophoneReadiness.shouldAsk(store)).toBe(false);

  const ada = { id: 'ada', serverId: 'harbour', status: 'approved' };
  await store.setStringValue('account_profiles', JSON.stringify([ada]));
  await store.setStringValue('auth_mode', 'logged_in');
  await store.setBoolValue('api_refresh_session_present', true);
  expect(await MicrophoneReadiness.shouldAsk(store)).toBe(true);
  // The status is still `denied` here, so only the mark can turn the answer to false.
  await MicrophoneReadiness.markAsked(store);
  expect(await MicrophoneReadiness.shouldAsk(store)).toBe(false);
});

it('takes a computer without a microphone for one where nothing is refused', async () => {
  onTestFinished(() => void vi.unstubAllGlobals());
  const getUserMedia = vi
    .fn()
    .mockRejectedValue(new DOMException('Requested device not found', 'NotFoundError'));
  // `prompt` is read as `denied`, so the `granted` below can come only from the missing device. A
  // `NotAllowedError` falls through to this state.
  const query = async () => ({ state: 'prompt' });
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia }, permissions: { query } });
  expect(await PlatformPermissions.request('microphone')).toBe('granted');
  getUserMedia.mockRejectedValue(new DOMException('Permission denied', 'NotAllowedError'));
  expect(await PlatformPermissions.request('microphone')).toBe('denied');
});
