import type { Organisation, Person } from '../organisation/records.ts';
import { endSessions } from './sessions.ts';

/** The host asks all guests to leave. */
export function endVisits({ people }: Organisation): void {
  for (const { visit } of people) if (visit) visit.endsAt = new Date();
}

/** What a manager does for somebody who forgot theirs. */
export function resetPassword(organisation: Organisation, person: Person, password: string): void {
  person.password = password;
  endSessions(organisation, person, 'password_reset');
}
