/*
 * Runs the channels once as a browser page and once as a page of the Android host, with a fake
 * host in place of the phone. Each load stubs the globals first and imports the modules after. The
 * Android tests share one loaded app, a table of answers keyed by method name, and the list of
 * messages that were not calls. They run in order, and the last one compares that whole list, so
 * whatever an earlier test leaves in it counts.
 */
import { firstValueFrom, take, toArray } from 'rxjs';
import { afterAll, beforeEach, describe, expect, it, vi } from 'vitest';
import type { CorvaneHost } from '../HostLink.ts';
import type { LocalNotification } from '../notifications/LocalNotification.ts';

/** Loads the channels anew, in a page of the Android host or of a browser. */
async function load(userAgent: string, host?: CorvaneHost) {
  // A module is evaluated once and then kept, and `inAndroidHost` is imported as a plain value. So
  // the old modules are dropped and the globals stubbed before the first import; a static import
  // at the top would run too early.
  vi.resetModules();
  vi.stubGlobal('navigator', { userAgent });
  vi.stubGlobal('window', new EventTarget());
  vi.stubGlobal('corvaneHost', host);
  return {
    ...(await import('../HostLink.ts')),
    ...(await import('./audioModeChannel.ts')),
    ...(await import('./backgroundServiceChannel.ts')),
    ...(await import('./cameraChannel.ts')),
    ...(await import('./deviceProxyChannel.ts')),
    ...(await import('./pttSessionServiceChannel.ts')),
    ...(await import('./CorvaneRinger.ts')),
    ...(await import('./hardwareKeysChannel.ts')),
    ...(await import('./keyguardChannel.ts')),
    ...(await import('./firstFrameOverKeyguardChannel.ts')),
    ...(await import('./deviceInfoChannel.ts')),
    ...(await import('./screenOrientationChannel.ts')),
    ...(await import('./permissionsChannel.ts')),
    ...(await import('../ThisAppsPlatformDescriptor.ts')),
    ...(await import('../ReadableDeviceName.ts')),
  };
}

afterAll(() => void vi.unstubAllGlobals());

it('pretends nothing in a browser', async () => {
  const app = await load('Mozilla/5.0 Chrome/140.0');

  // Undefined says that nobody could be asked. Null would say that a phone answered and has no
  // proxy.
  expect(await app.deviceProxyChannel.current()).toBeUndefined();
  expect(await app.pttSessionServiceChannel.startSession({})).toBe(false);
  expect(await app.pttSessionServiceChannel.getSessionState()).toBe('notAvailable');
  expect(await app.CorvaneRinger.ring('corvane_ring_soft')).toBe(false);
  expect(await app.audioModeChannel.setAudioRoute('speaker', '')).toBe(false);
  expect(await app.audioModeChannel.listAudioRoutes()).toBeNull();
  expect(await app.keyguardChannel.isLocked()).toBe(false);
  // `toArray` emits only on completion, so this also shows that the stream ends in a browser, with
  // the false from `endWith` as its one value.
  expect(await firstValueFrom(app.keyguardChannel.locked.pipe(toArray()))).toEqual([false]);
  expect(await app.firstFrameOverKeyguardChannel.takePressed()).toBeNull();
  expect(await app.permissionsChannel.status('microphone')).toBeUndefined();
  expect(await app.permissionsChannel.openSettings()).toBe(false);
  expect(await app.ReadableDeviceName.get()).toBe('Browser');
  expect(app.ThisAppsPlatformDescriptor.legacyPlatform).toBe('web');
});

describe('in the Android host', () => {
  let app: Awaited<ReturnType<typeof load>>;
  let answers: Record<string, unknown> = {};
  const told: unknown[] = [];
  const aged = (action: string, ageMs: number) => ({ action, ageMs });
  const host: CorvaneHost = {
    onmessage: null,
    postMessage(text) {
      const message = JSON.parse(text);
      // The answer is found by method name alone, whatever the channel, and goes back before
      // `postMessage` returns. Without an entry, `JSON.stringify` leaves `result` out and the
      // reply carries just the `id`.
      if (message.method) say({ id: message.id, result: answers[message.method] });
      else told.push(message);
    },
  };
  const say = (message: object) => host.onmessage?.({ data: JSON.stringify(message) });

  beforeEach(async () => {
    // Loaded for the first test and kept for the others, so their subscriptions, handlers and
    // spies all meet the same `hostLink`.
    app ??= await load('Mozilla/5.0 (Linux; Android 14; wv) Chrome/140.0 CorvaneHost/1', host);
  });

  it('reads what the phone says, also when it says it badly', async () => {
    answers = {
      current: { host: 'proxy.example', port: 3128, exclusions: ['.Example.com', 7, null] },
      getSessionState: { active: true, running: 'yes', channelName: 'Dock', leaveRequested: 1 },
      takePressed: { kind: 'call', id: 12 },
      read: { manufacturer: 'acme', model: 'Rover 7', release: '14' },
      status: 'permanentlyDenied',
      request: 'perhaps',
      listAudioRoutes: [{ route: 'bluetooth', label: 'Rider', id: 7 }, { route: 'radio' }, null],
      currentAudioRoute: 'radio',
    };

    expect(await app.deviceProxyChannel.current()).toEqual({
      host: 'proxy.example',
      port: 3128,
      exclusions: ['.Example.com'],
    });
    expect(await app.pttSessionServiceChannel.getSessionState()).toEqual({
      active: true,
      running: false,
      channelName: 'Dock',
      content: null,
      leaveRequested: false,
    });
    // The limit lies between the two ages: 599,000 ms still counts, 601,000 ms gives null. A bare
    // `headsetSos` without an age is taken, a bare `PttBegin` is not.
    const actions = ['PttBegin', 'headsetSos', aged('headsetSos', 599_000), aged('headsetSos', 601_000)];
    const taken: unknown[] = [];
    for (const consumeInitialAction of actions) {
      // The loop variable is named after the method, so the shorthand sets the answer for that
      // very call.
      answers = { ...answers, consumeInitialAction };
      taken.push(await app.pttSessionServiceChannel.consumeInitialAction());
    }
    expect(taken).toEqual([null, 'headsetSos', 'headsetSos', null]);
    expect(await app.firstFrameOverKeyguardChannel.takePressed()).toEqual({
      kind: 'call',
      id: '',
      action: '',
    });
    // The unknown route and the null entry drop out. The one that stays has its number 7 turned
    // into text, and what it lacks filled in.
    expect(await app.audioModeChannel.listAudioRoutes()).toEqual([
      { route: 'bluetooth', label: 'Rider', id: '7', forCalls: true, address: '' },
    ]);
    expect(await app.audioModeChannel.currentAudioRoute()).toBeNull();
    expect(await app.permissionsChannel.status('microphone')).toBe('permanentlyDenied');
    expect(await app.permissionsChannel.request('microphone')).toBeUndefined();
    expect(await app.ReadableDeviceName.get()).toBe('Acme Rover 7 · Android 14');
    expect(app.ThisAppsPlatformDescriptor.legacyPlatform).toBe('android');

    // The host still replies, only without a result, so the proxy is null here and not undefined
    // as in a browser.
    answers = {};
    expect(await app.deviceProxyChannel.current()).toBeNull();
    expect(await app.screenOrientationChannel.allow([])).toBe(false);
  });

  it('fails to set the call watch up where the phone refuses it, not where it is late', async () => {
    const configure = () => app.backgroundServiceChannel.configure({} as LocalNotification);
    const call = vi.spyOn(app.hostLink, 'call');
    // The first answer must pass quietly and the second must throw. Once both are used up, the spy
    // calls the real method again, so later tests still reach the host.
    call.mockResolvedValueOnce({ kind: 'noAnswerYet' }).mockResolvedValueOnce({ kind: 'notAvailable' });
    await configure();
    await expect(configure()).rejects.toThrow();
  });

  it('takes a photo under any name from the camera, but none that the phone has kept as another', async () => {
    // Makes a new `Response` for every fetch, since a body can be read only once.
    vi.stubGlobal('fetch', async () => new Response('photo'));
    answers = { takePhoto: '/cache/7.jpg', takeKept: '/cache/7.jpg' };
    const { cameraChannel: camera } = app;
    // The path always ends in `7.jpg`. `takePhoto` doesn't compare names, so asking for 8 still
    // gives the photo; `takeKept` does, so 8 gives null and 7 gives the file.
    const photos = [await camera.takePhoto('8'), await camera.takeKept('8'), await camera.takeKept('7')];
    expect(photos.map((photo) => photo?.name)).toEqual(['7.jpg', undefined, '7.jpg']);
  });

  it("hears the phone's keys, but none of which it can't tell whether it is down", async () => {
    // Subscribes before the events are sent. `take(2)` ends the stream, without which `toArray`
    // would never emit.
    const keys = firstValueFrom(app.hardwareKeysChannel.events.pipe(take(2), toArray()));
    for (const event of [
      { keyCode: 25, scanCode: 114, action: 0, repeat: 0 },
      { keyCode: 25, action: 2 },
      null,
      { code: 25, action: 1, repeatCount: '3' },
    ]) {
      say({ channel: 'hardware_keys', event });
    }
    // Action 2 and null are dropped. The last event has its key under `code`, and its
    // `repeatCount` is a text, which counts as 0. `toMatchObject` lets the `origin` go unchecked.
    expect(await keys).toMatchObject([
      { keyCode: 25, scanCode: 114, isDown: true, repeat: 0 },
      { keyCode: 25, scanCode: 0, isDown: false, repeat: 0 },
    ]);
    // `splice(0)` also empties the list, which the next test needs.
    expect(told.splice(0)).toHaveLength(2);
  });

  it('hands the presses on the lock-screen panel to the app and answers whether it took them', async () => {
    const seen: unknown[] = [];
    app.firstFrameOverKeyguardChannel.listen({
      holding: () => seen.push('holding'),
      drawingBegan: () => seen.push('drawingBegan'),
      released: () => seen.push('released'),
      pressed: (press) => {
        seen.push(press);
        return false;
      },
    });
    const call = (id: number, method: string, values?: object) =>
      say({ id, channel: 'corvane/first_frame_over_keyguard', method, arguments: values });

    call(1, 'holding');
    call(2, 'pressed', { kind: 'call', id: 'c1', action: 'answer' });
    call(3, 'somethingNew');

    // The replies are waited for, as they need not be there when `say` returns. A plain event
    // gives true, a press gives what the handler returned, and an unknown method gives null
    // without reaching any handler.
    await vi.waitFor(() =>
      expect(told).toEqual([
        { id: 1, result: true },
        { id: 2, result: false },
        { id: 3, result: null },
      ]),
    );
    expect(seen).toEqual(['holding', { kind: 'call', id: 'c1', action: 'answer' }]);
  });
});
