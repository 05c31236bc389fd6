import { addPerson } from '../organisation/people.ts';
import type { Organisation } from '../organisation/records.ts';

/** A manager fills the first branch with so many more people: "Volunteer 0001" and on. */
export function addVolunteers(organisation: Organisation, count: number): void {
  const panelCode = organisation.branches[0]?.panelCode ?? '';
  for (let number = 1; number <= count; number++) {
    addPerson(organisation, `Volunteer ${String(number).padStart(4, '0')}`, { panelCode, role: 'Volunteer' });
  }
}
