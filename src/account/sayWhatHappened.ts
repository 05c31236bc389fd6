import { getIt } from '../services.ts';

/** Reports a failure that the person is told of anyway. Nobody need wait for it, and it never fails itself. */
export async function sayWhatHappened(error: unknown, source: string): Promise<void> {
  try {
    await getIt.get('ClientErrorReporter').captureError(error, { fatal: false, source });
  } catch {
    // The person has their sentence; the report was for us.
  }
}
