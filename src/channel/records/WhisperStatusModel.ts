import { MicStatus } from './MicStatus.ts';

/** Whether a member takes whispers. Told in the same form as whether they are muted. */
export type WhisperStatusModel = MicStatus;
export const WhisperStatusModel = MicStatus;
