import type { Organisation } from '../organisation/records.ts';
import type { SupportSession } from './records.ts';
import { endSupportSession, openSupportSession } from './supportSessions.ts';

/** Support asks to see somebody's log. Their app hears of it with its next presence report. */
export function supportAsks(
  organisation: Organisation,
  handle: string,
  askedBy = 'Support desk',
): SupportSession {
  const person = organisation.people.find((one) => one.handle === handle);
  if (!person) throw new Error(`Nobody here is called ${handle}.`);
  return openSupportSession(organisation, person, { startedFrom: 'panel', askedBy, minutes: 30 });
}

/** The app hears of it with its next round of rows. */
export function supportEnds(session: SupportSession): void {
  endSupportSession(session, 'support_stopped');
}
