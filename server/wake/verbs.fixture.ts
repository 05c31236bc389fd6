import { personCalled } from '../organisation/people.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import type { WakeEvent, WakeNews } from './records.ts';
import { wake } from './wakeEvents.ts';

/** For what has no verb of its own. Messages, calls, invitations and an SOS wake people by themselves. */
export const wakes = (server: PracticeServer, who: string, news: WakeNews): WakeEvent =>
  wake(server, personCalled(server.organisation, who), news);

/** A connected system alerts somebody, as a waiter who is called to a table. No chat holds a message of it. */
export const workAlertComes = (server: PracticeServer, who: string, title: string): WakeEvent =>
  wakes(server, who, { kind: 'message', title, body: '' });

/** Does something while only these ways are open. With none, its events wait for a catch-up. */
export function onlyBy<T>(
  { organisation }: PracticeServer,
  ways: ('liveLine' | 'push')[],
  happen: () => T,
): T {
  const before = organisation.wake.goesBy;
  organisation.wake.goesBy = { liveLine: ways.includes('liveLine'), push: ways.includes('push') };
  try {
    return happen();
  } finally {
    organisation.wake.goesBy = before;
  }
}

/** The tokens of the phones that the server would wake for somebody. */
export function pushTokensOf({ organisation }: PracticeServer, who: string): string[] {
  const { id } = personCalled(organisation, who);
  return organisation.wake.subscriptions.flatMap(({ personId, token }) => (personId === id ? token : []));
}
