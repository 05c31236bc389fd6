import { getIt } from '../../services.ts';

/** By name, so that the report of a failure says whose it is. */
type Starts = Readonly<Record<string, () => unknown>>;

/** Begins one after the other. Who fails or is slow keeps nobody else from beginning. */
export function startEach(source: string, starts: Starts): void {
  for (const [name, start] of Object.entries(starts)) void attempt(source, name, start);
}

/** Each waits for the one before it, but goes on without it if that failed. */
export async function startInTurn(source: string, starts: Starts): Promise<void> {
  for (const [name, start] of Object.entries(starts)) await attempt(source, name, start);
}

async function attempt(source: string, context: string, start: () => unknown): Promise<void> {
  try {
    await start();
  } catch (error) {
    void getIt.get('ClientErrorReporter').captureError(error, { fatal: false, source, context });
  }
}
