import type { SosEvent } from '../session/SessionHooks.ts';

export type SosEventSubmissionStatus = 'pending' | 'acknowledged' | 'failed' | 'disabled';

/** Whether the organisation's server knows of this person's SOS. */
export interface SosEventSubmissionState {
  readonly type: SosEvent['type'];
  readonly status: SosEventSubmissionStatus;
  readonly message: string;
}
