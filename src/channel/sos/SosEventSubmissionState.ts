export type SosEventSubmissionStatus = 'pending' | 'acknowledged' | 'failed' | 'disabled';

/** Whether the organisation's server knows of this person's SOS. */
export interface SosEventSubmissionState {
  readonly status: SosEventSubmissionStatus;
  readonly message: string;
}
