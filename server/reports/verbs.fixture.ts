import { personCalled } from '../organisation/people.ts';
import type { PracticeServer } from '../PracticeServer.ts';

/** What support reads of one person, oldest first. */
export function reportsOf({ organisation }: PracticeServer, identifier: string, kind: string) {
  const { id } = personCalled(organisation, identifier);
  return organisation.reports
    .filter((one) => one.personId === id && one.kind === kind)
    .map(({ body }) => body);
}

/** An app learns of it with its next configuration, at a sign-in for one. */
export function switchTelemetry({ organisation }: PracticeServer, enabled: boolean): void {
  organisation.config.telemetry_policy.enabled = enabled;
}

/** A manager answers a report, which closes it. */
export function answersReport({ organisation }: PracticeServer, reference: string, text: string): void {
  const report = organisation.userReports.find((one) => one.reference === reference);
  if (!report) throw new Error(`There is no report ${reference}.`);
  report.status = 'resolved';
  report.answer = { text, at: new Date() };
}
