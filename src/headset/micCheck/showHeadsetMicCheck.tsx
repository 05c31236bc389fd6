import { showDialog } from '../../ui/layout/modals.ts';
import type { HeadsetMicCheckResult } from '../../voice/HeadsetMicCheckResult.ts';
import { HeadsetMicCheckDialog } from './HeadsetMicCheckDialog.tsx';
import { HeadsetMicCheckRun } from './HeadsetMicCheckRun.ts';

/** Finds out, with the person's help, whether the headset's button works while its microphone is open. */
export async function showHeadsetMicCheck(): Promise<HeadsetMicCheckResult | null> {
  const run = new HeadsetMicCheckRun();
  void run.open();
  const verdict = await showDialog<HeadsetMicCheckResult>(
    (close) => <HeadsetMicCheckDialog run={run} close={close} />,
    { maxWidth: 420, barrierDismissible: false },
  );
  await run.close();
  return verdict ?? null;
}
