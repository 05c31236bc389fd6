import type { Organisation, Person } from '../organisation/records.ts';
import { endSessions } from './sessions.ts';

/** What a manager does for somebody who forgot theirs. */
export function resetPassword(organisation: Organisation, person: Person, password: string): void {
  person.password = password;
  endSessions(organisation, person, 'password_reset');
}
