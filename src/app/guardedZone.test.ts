/*
 * Sends error events to a page that has entered the guarded zone, and checks what reaches the
 * trace, the console and the reporter. The zone is entered once for the whole file; spies and
 * services are set up and cleared around each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ClientErrorReporter } from '../reporting/ClientErrorReporter.ts';
import { getIt } from '../services.ts';
import { VoiceTrace } from '../voice/VoiceTrace.ts';
import { enterGuardedZone } from './guardedZone.ts';

/**
 * A bare EventTarget will do for the window, as enterGuardedZone just adds listeners to it.
 */
const page = new EventTarget();
// Entered here and not before each test: the listeners would add up, and each error would be
// handled several times.
enterGuardedZone(page as Window);

beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'debug').mockImplementation(() => {});
});
afterEach(() => {
  vi.restoreAllMocks();
  getIt.clear();
});

/** Answers whether the browser still prints the error itself. */
const raise = (kind: 'error' | 'unhandledrejection', details: object) =>
  page.dispatchEvent(Object.assign(new Event(kind, { cancelable: true }), details));

it('traces where an error came from, and lets nobody read the secrets in it', () => {
  const error = new Error('Refused:\ntoken=abc\nat the gate');
  // The message takes three lines, and the last begins with "at" like a place. It isn't taken for
  // one, because it lacks the leading spaces of the two real places.
  error.stack = `${error}\n    at join (Dock.ts:1:2)\n    at async press (Talk.ts:3:4)`;

  // False means that the listener called preventDefault, so the browser prints nothing itself.
  expect(raise('error', { error })).toBe(false);
  expect(VoiceTrace.recent().at(-1)).toMatchObject({
    what: 'unhandled_error',
    error: 'Error: Refused:\ntoken=***\nat the gate',
    where: 'at join (Dock.ts:1:2) | at async press (Talk.ts:3:4)',
  });
  expect(raise('unhandledrejection', { reason: 'password: abc' })).toBe(false);
  expect(VoiceTrace.recent().at(-1)).toMatchObject({ error: 'password: ***', where: '' });
});

it('reports once there is somebody to report to, and one error at a time', async () => {
  raise('error', { error: new Error('too early') });
  const reporter = new ClientErrorReporter();
  const report = vi.spyOn(reporter, 'captureError');
  getIt.lazySingleton(ClientErrorReporter, () => reporter);

  const [first, second] = [new Error('first'), new Error('second')];
  raise('error', { error: first });
  raise('error', { error: second });
  expect(report).toHaveBeenCalledExactlyOnceWith(first, { fatal: true, source: 'run_zone' });
  // All three are printed, also the one that came before there was a reporter.
  expect(console.error).toHaveBeenCalledTimes(3);
});
