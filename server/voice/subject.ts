/*
 * Hands the voice routes, an empty list of admissions and the HTTP status of each voice refusal to
 * the server as one subject.
 */
import type { Statuses } from '../Refusal.ts';
import type { Subject } from '../Subject.ts';
import { admissionRoutes } from './admission.ts';
import type { VoiceRecords } from './records.ts';

const refusals = {
  missing_rtc_admission: 401,
  expired_rtc_admission: 401,
  invalid_rtc_admission: 403,
  rtc_admission_denied: 403,
  channel_denied: 403,
  zone_policy_denied: 403,
  policy_revision_stale: 409,
};

/**
 * The types follow from the object above, so a code is added in one place.
 */
declare module '../Refusal.ts' {
  interface Refusals extends Statuses<typeof refusals> {}
}

export const voice: Subject = {
  startingData: (): VoiceRecords => ({ admissions: [] }),
  routes: [admissionRoutes],
  refusals,
};
