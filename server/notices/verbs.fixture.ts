import { branchOf } from '../organisation/branches.ts';
import { personCalled } from '../organisation/people.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import type { AccountNews } from '../profile/records.ts';
import type { Notice } from './records.ts';

/** Never given twice: a device remembers what it has shown and said by the id. */
let lastNotice = 0;

/** An operator of the first branch publishes a notice; the app finds it at its next fetch. Gives its unique id. */
export function operatorSendsNotice(
  { organisation }: PracticeServer,
  title: string,
  more: Partial<Notice> = {},
): string {
  const { panelCode } = branchOf(organisation, '');
  const notice = { unique_id: `notice-${++lastNotice}`, title, description: '', ...more };
  organisation.notices[panelCode] = [...(organisation.notices[panelCode] ?? []), notice];
  return notice.unique_id;
}

export function operatorStopsNotice({ organisation, signaling }: PracticeServer, unique_id: string): void {
  const { panelCode } = branchOf(organisation, '');
  const listed = organisation.notices[panelCode] ?? [];
  organisation.notices[panelCode] = listed.filter((notice) => notice.unique_id !== unique_id);
  for (const person of organisation.people)
    signaling.tell(person, { name: 'live:notice-stopped', data: { unique_id } });
}

/** Something goes on the record of somebody's account, and their app is told. */
export function happensTo(
  server: PracticeServer,
  who: string,
  news: Pick<AccountNews, 'kind' | 'said'> & Partial<AccountNews>,
): void {
  const person = personCalled(server.organisation, who);
  const { history } = person.profile;
  const id = (history[0]?.id ?? 0) + 1;
  history.unshift({ id, why: '', by: '', severity: '', at: new Date().toISOString(), ...news });
  server.signaling.tell(person, { name: 'live:account-changed', data: { operation: 'profile' } });
}
