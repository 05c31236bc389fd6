import { LogRedaction } from '../host/LogRedaction.ts';
import { ClientErrorReporter, type HowItHappened } from '../reporting/ClientErrorReporter.ts';
import { getIt } from '../services.ts';
import { VoiceTrace } from '../voice/VoiceTrace.ts';

/** From here on, an error that nobody else caught is traced, printed and reported; the app goes on. */
export function enterGuardedZone(page: Window): void {
  page.addEventListener('error', (event) => handleUncaught(event.error ?? event.message));
  page.addEventListener('unhandledrejection', (event) => handleUncaught(event.reason));
}

export function handleUncaught(error: unknown): void {
  const stack = error instanceof Error ? (error.stack ?? '') : '';
  VoiceTrace.event('unhandled_error', {
    error: LogRedaction.redact(String(error)),
    where: LogRedaction.redact(stack.split('\n').slice(0, 4).join(' | ')),
  });
  console.error(error);
  reportWhenWeCan(error, { fatal: true, source: 'run_zone' });
}

/** Before the services are there, nobody can report; the trace and the console have it then. */
export function reportWhenWeCan(error: unknown, how: HowItHappened): void {
  if (!getIt.has('ClientErrorReporter')) return;
  void ClientErrorReporter.safely(() => getIt.get('ClientErrorReporter').captureError(error, how));
}
