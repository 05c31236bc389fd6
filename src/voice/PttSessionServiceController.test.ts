/*
 * Drives a PttSessionServiceController against a mocked service channel and checks which starts,
 * updates and stops reach it, and in what order. The mocks write commands into told, answer from
 * state and keep the action handler as press, so a test plays the phone by changing state or
 * calling press. Permissions are granted unless a test says otherwise. The channels are shared
 * objects, so the spies and isThere are put back after each test.
 */
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { MicrophoneReadiness } from '../account/permissions/MicrophoneReadiness.ts';
import { permissionsChannel } from '../host/channels/permissionsChannel.ts';
import { pttSessionServiceChannel as service } from '../host/channels/pttSessionServiceChannel.ts';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import '../ui/texts/homeTexts.ts';
import { PttSessionServiceController } from './PttSessionServiceController.ts';

let store: Awaited<ReturnType<typeof memoryPrefs>>;
let controller: PttSessionServiceController;
/** What the phone's service was told, in its order. */
let told: string[];
let state = { active: true, running: true, channelName: null, content: null, leaveRequested: false };
/**
 * What was last handed to onServiceAction. The handler has to be registered before a test presses
 * anything.
 */
let press: (word: string, corr: string | null) => Promise<void>;

beforeEach(async () => {
  store = await memoryPrefs();
  getIt.clear();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  controller = new PttSessionServiceController();
  told = [];
  // A new object for each test: running and leaveRequested start afresh, the other fields are
  // carried over.
  state = { ...state, running: true, leaveRequested: false };
  Object.assign(service, { isThere: true });
  vi.spyOn(service, 'startSession').mockImplementation(async ({ title, content }) => {
    told.push(`start ${title}: ${content}`);
    return true;
  });
  vi.spyOn(service, 'updateSession').mockImplementation(async ({ content, pttHotkeyCode }) => {
    told.push(`update ${content} ${pttHotkeyCode}`);
  });
  vi.spyOn(service, 'stopSession').mockImplementation(async () => void told.push('stop'));
  // Reads the variable when it is asked, so whatever a test changes in state counts from the next
  // question on.
  vi.spyOn(service, 'getSessionState').mockImplementation(async () => state);
  vi.spyOn(service, 'onServiceAction').mockImplementation((handler) => {
    press = handler;
  });
  vi.spyOn(MicrophoneReadiness, 'granted').mockResolvedValue(true);
  vi.spyOn(permissionsChannel, 'status').mockResolvedValue('granted');
});
afterEach(() => {
  Object.assign(service, { isThere: false });
  vi.restoreAllMocks();
});

it('starts the service once, and tells it only what is new', async () => {
  // The title is trimmed, and an empty content gives way to a standard sentence. The second start
  // comes to the same two texts, so the running service is told nothing.
  expect(await controller.startSession(' Harbour ', '')).toBe(true);
  expect(await controller.startSession('Harbour', ' ')).toBe(true);
  controller.updateStatus('Mei is talking.');
  controller.updateStatus('Mei is talking.');
  // Without a stored code, -1 goes along. A new code is worth an update even when the content has
  // stayed the same.
  await store.setIntValue('hotkey_code', 24);
  controller.refreshHotkeyConfiguration();
  await vi.waitFor(() =>
    expect(told).toEqual([
      "start Harbour: You're on the channel. Ready when you are.",
      'update Mei is talking. -1',
      'update Mei is talking. 24',
    ]),
  );

  told = [];
  // The service is gone, so it has to be started again; the null title falls back on the name from
  // before.
  state.running = false;
  expect(await controller.startSession(null, 'Back')).toBe(true);
  await controller.stopSession();
  controller.updateStatus('Too late');
  expect(told).toEqual(['start Harbour: Back', 'stop']);
});

it('leaves the phone room to tell of an SOS, however often somebody begins to speak', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  await controller.startSession('Harbour', '');
  told = [];
  // A hundred changes, 10 ms apart, fill one second, and at most three calls may come of them. The
  // last has each at 99, which is odd, so 'Mei is talking.' is what must have arrived in the end.
  for (let each = 0; each < 100; each++) {
    controller.updateStatus(each % 2 ? 'Mei is talking.' : 'Quiet');
    vi.advanceTimersByTime(10);
  }
  expect(told.length).toBeLessThan(4);
  vi.advanceTimersByTime(1_000);
  expect(told.at(-1)).toBe('update Mei is talking. -1');
  await controller.stopSession();
  // Time enough for a held-back update to show itself after the stop, where none may come.
  vi.advanceTimersByTime(1_000);
  expect(told.at(-1)).toBe('stop');
});

it('starts a service again that the phone has ended, as often as it takes, but for somebody who wants to leave', async () => {
  await controller.startSession('Harbour', 'Quiet');
  await controller.makeSureItRuns();
  // Nothing was added, as the service still runs. splice also empties told for what follows.
  expect(told.splice(0)).toEqual(['start Harbour: Quiet']);
  state.running = false;
  // From the background, a phone may not let it start.
  vi.mocked(service.startSession).mockResolvedValueOnce(false);
  // The refused start leaves no word in told, because the one-time answer replaces the mock that
  // writes there. The refusal must not keep a later attempt from starting the service.
  await controller.makeSureItRuns();
  state.leaveRequested = true;
  await controller.makeSureItRuns();
  expect(told).toEqual([]);
  state.leaveRequested = false;
  await controller.makeSureItRuns();
  expect(told).toEqual(['start Harbour: Quiet']);
});

it('starts once what was not allowed at first, and asks for it no second time', async () => {
  vi.mocked(permissionsChannel.status).mockResolvedValue('denied');
  const request = vi.spyOn(permissionsChannel, 'request').mockResolvedValue('denied');
  state.running = false;
  await controller.startSession('Harbour', 'Quiet');
  await controller.makeSureItRuns();
  expect([told, request.mock.calls.length]).toEqual([[], 1]);
  vi.mocked(permissionsChannel.status).mockResolvedValue('granted');
  vi.mocked(service.startSession).mockImplementation(async () => {
    // Asks again in the middle of the start, while state.running is still false. push gives the
    // new length, so only the first start does this, and a second one would show as another entry.
    if (told.push('start') === 1) void controller.makeSureItRuns();
    await new Promise(setImmediate);
    state.running = true;
    return true;
  });
  await controller.makeSureItRuns();
  // Nobody awaits the inner call, so it gets a turn to finish before told is compared.
  await new Promise(setImmediate);
  expect(told).toEqual(['start']);
});

it.each([false, true])(
  'says that notifications are missing until they are on or the channel is left, with a service that has gone on: %s',
  async (goesOn) => {
    const said: boolean[] = [];
    controller.lacksNotices.subscribe((lacks) => said.push(lacks));
    await controller.startSession('Harbour', 'Quiet');
    vi.mocked(permissionsChannel.status).mockResolvedValue('denied');
    vi.spyOn(permissionsChannel, 'request').mockResolvedValue('denied');
    state.running = goesOn;
    // False without the permission, even if the phone still reports a running service.
    expect(await controller.startSession('Harbour', 'Back')).toBe(false);
    await controller.makeSureItRuns();
    expect([said.at(-1), controller.runs.value]).toEqual([true, false]);
    vi.mocked(permissionsChannel.status).mockResolvedValue('granted');
    await controller.makeSureItRuns();
    // Two starts are expected either way: a service that has gone on is started anew too once
    // notifications are allowed.
    expect([said.at(-1), told]).toEqual([false, ['start Harbour: Quiet', 'start Harbour: Back']]);

    vi.mocked(permissionsChannel.status).mockResolvedValue('denied');
    await controller.startSession('Harbour', 'Back');
    const lacked = said.at(-1);
    // Leaving takes the warning back although the permission is still denied.
    await controller.stopSession();
    expect([lacked, said.at(-1)]).toEqual([true, false]);
  },
);

it('tells the service what happened while it was starting', async () => {
  // Writes nothing into told, so only the update is left to compare. It was made during the start
  // and must not get lost.
  vi.mocked(service.startSession).mockImplementation(async () => {
    controller.updateStatus('Mei is talking.');
    return true;
  });
  await controller.startSession('Harbour', '');
  expect(told).toEqual(['update Mei is talking. -1']);
});

it('starts nothing without the permissions, nor for a channel that was left meanwhile', async () => {
  vi.spyOn(permissionsChannel, 'status').mockResolvedValue('denied');
  const request = vi.spyOn(permissionsChannel, 'request').mockResolvedValue('permanentlyDenied');
  expect(await controller.startSession('Harbour', '')).toBe(false);

  let answer = () => {};
  // Leaves the question open until answer is called, so that the channel can be left in between.
  request.mockImplementation(() => new Promise((resolve) => (answer = () => resolve('granted'))));
  const starting = controller.startSession('Harbour', '');
  // Counts the request of the first attempt too. Only after the second one does answer do
  // anything.
  await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(2));
  await controller.stopSession();
  answer();
  expect(await starting).toBe(false);
  expect(told).toEqual(['stop']);

  Object.assign(service, { isThere: false });
  request.mockClear();
  // A browser keeps a channel without it.
  expect(await controller.startSession('Harbour', '')).toBe(true);
  expect(request).not.toHaveBeenCalled();
});

it('says of a start that another one has overtaken what becomes of that', async () => {
  // Both begin before either is done. The first gives the outcome of the second, and only the
  // second's content reaches the service.
  const starts = [controller.startSession('Harbour', ''), controller.startSession('Harbour', 'Quiet')];
  expect(await Promise.all(starts)).toEqual([true, true]);
  expect(told).toEqual(['start Harbour: Quiet']);
});

it('keeps the channel alive when the phone can’t tell whether notices are allowed', async () => {
  vi.mocked(permissionsChannel.status).mockResolvedValue(undefined);
  expect(await controller.startSession('Harbour', '')).toBe(true);
});

it('takes up no channel that is left while the service is asked', async () => {
  // The array is built in order, so restoring has begun and waits for the state when the stop
  // comes.
  const [isKept] = await Promise.all([controller.restoreActiveSession(), controller.stopSession()]);
  controller.updateStatus('Too late');
  expect([isKept, told]).toEqual([false, ['stop']]);
});

it('takes up a channel that the service has kept, unless the person wanted to leave it', async () => {
  Object.assign(state, { channelName: 'Harbour', content: 'Quiet' });
  expect(await controller.restoreActiveSession()).toBe(true);
  // Name and content were taken over from the state, so a start with the same ones has nothing to
  // tell.
  await controller.startSession(null, 'Quiet');
  expect(told).toEqual([]);
  state.leaveRequested = true;
  expect(await controller.restoreActiveSession()).toBe(false);
});

it('takes the channel up while the phone is late to tell, and starts the service anew', async () => {
  vi.mocked(service.getSessionState).mockResolvedValue('noAnswerYet');
  expect(await controller.restoreActiveSession()).toBe(true);
  // The state is still unknown, so this start isn't skipped as one for a running service would be.
  await controller.startSession('Harbour', 'Quiet');
  expect(told).toEqual(['start Harbour: Quiet']);
  vi.mocked(service.getSessionState).mockResolvedValue('notAvailable');
  // A new controller, for the one before has already taken up its channel.
  controller = new PttSessionServiceController();
  expect(await controller.restoreActiveSession()).toBe(false);
});

it('goes on with the channel that somebody joins before the phone tells that they left the one before', async () => {
  let answer = (_isAskedFor: boolean) => {};
  const asked = new Promise<boolean>((resolve) => (answer = resolve));
  vi.spyOn(service, 'consumePendingLeaveRequest').mockReturnValue(asked);
  // Not awaited, so that the next channel is joined while the phone still owes its answer.
  const leaving = controller.consumePendingLeaveRequest();
  await controller.startSession('Harbour', 'Quiet');
  answer(true);
  expect(await leaving).toBe(true);
  // Goes out only if the late yes hasn't ended the new session.
  controller.updateStatus('Mei is talking.');
  expect(told).toEqual(['start Harbour: Quiet', 'update Mei is talking. -1']);
});

it('keeps the presses until somebody can act on them', async () => {
  const received: unknown[] = [];
  controller.pressReceived = (...about) => received.push(about);
  await controller.restoreActiveSession();
  await press('pttBegin', 'c1');
  // Upper and lower case count: this word is reported with false and never acted on.
  await press('PttEnd', null);
  const acted: string[] = [];
  // The pttBegin from before has waited for this and is handed over now, ahead of the next press.
  await controller.initializeActionBridge(async (action) => void acted.push(action));
  await press('pttEnd', 'c2');
  expect(acted).toEqual(['pttBegin', 'pttEnd']);
  expect(received).toEqual([
    ['pttBegin', 'c1', true],
    ['PttEnd', null, false],
    ['pttEnd', 'c2', true],
  ]);
});

it('lets no release overtake a press that has waited', async () => {
  await controller.restoreActiveSession();
  await press('openSession', null);
  await press('pttBegin', null);
  const acted: string[] = [];
  let open = () => {};
  const pageOpens = new Promise<void>((resolve) => (open = resolve));
  const catchingUp = controller.initializeActionBridge(async (action) => {
    acted.push(action);
    // Holds up the first action, so the release comes in while pttBegin is still waiting its turn.
    if (action === 'openSession') await pageOpens;
  });
  // Has to return before open is called, or the test would hang: a press doesn't wait for the
  // actions ahead of it.
  await press('pttEnd', null);
  open();
  await catchingUp;
  expect(acted).toEqual(['openSession', 'pttBegin', 'pttEnd']);
});
