import { LogRedaction } from '../host/LogRedaction.ts';
import { ClientErrorReporter, type HowItHappened } from '../reporting/ClientErrorReporter.ts';
import { getIt } from '../services.ts';
import { VoiceTrace } from '../voice/VoiceTrace.ts';

/** From here on, an error that was not caught is traced, printed and reported; the app goes on. */
export function enterGuardedZone(page: Window): void {
  // The browser's own print of an error shows every secret in it: ours takes its place.
  page.addEventListener('error', (event) => {
    event.preventDefault();
    handleUncaught(event.error ?? event.message);
  });
  page.addEventListener('unhandledrejection', (event) => {
    event.preventDefault();
    handleUncaught(event.reason);
  });
}

export function handleUncaught(error: unknown): void {
  traceAFailure('unhandled_error', error);
  reportWhenWeCan(error, { fatal: true, source: 'run_zone' });
}

/** For React: a part of the screen could not be drawn, and something else stands in its place. */
export function handleCaught(
  error: unknown,
  { componentStack }: { componentStack?: string | undefined },
): void {
  console.error(error);
  ClientErrorReporter.onToolkitError?.(error, componentStack);
}

/** In the trace and on the console, which have it also where no report can be sent. */
export function traceAFailure(what: string, error: unknown, fields: Record<string, string> = {}): void {
  VoiceTrace.event(what, {
    ...fields,
    error: LogRedaction.redact(String(error)),
    where: LogRedaction.redact(placesOf(error).slice(0, 4).join(' | ')),
  });
  console.error(error);
}

/** Before the services are there, nothing can be reported; the trace and the console have it then. */
export function reportWhenWeCan(error: unknown, how: HowItHappened): void {
  if (!getIt.has(ClientErrorReporter)) return;
  void ClientErrorReporter.safely(() => getIt.get(ClientErrorReporter).captureError(error, how));
}

/** The lines of the stack that name a place; the message stands above them, on as many lines as it has. */
function placesOf(error: unknown): string[] {
  const lines = error instanceof Error ? (error.stack ?? '').split('\n') : [];
  return lines.filter((line) => /^\s+at /.test(line)).map((line) => line.trim());
}
