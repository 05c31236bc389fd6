import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { type Push, pushService } from './pushService.ts';
import type { WakeEvent, WakeNews } from './records.ts';

/** Lists the event, tells it over the live line, and pushes it to each of the person's phones. */
export function wake(
  { organisation, signaling }: Pick<PracticeServer, 'organisation' | 'signaling'>,
  person: Pick<Person, 'id'>,
  news: WakeNews,
  about: string | null = null,
): WakeEvent {
  const { events, subscriptions, goesBy } = organisation.wake;
  const event = { id: events.length + 1, personId: person.id, news, about, takenBack: false, seenOn: [] };
  events.push(event);
  if (goesBy.liveLine) {
    signaling.tell(person, { name: 'live:alert', channelId: news.channel_id, data: wakeAnswer(event) });
  }
  for (const { personId, token } of subscriptions) {
    if (goesBy.push && personId === person.id) pushService.get(token)?.(pushFor(event));
  }
  return event;
}

/** It is over, and is listed no more. */
export function takeBack({ wake }: Organisation, about: string): void {
  for (const event of wake.events) if (event.about === about) event.takenBack = true;
}

export const wakeAnswer = ({ id, news }: WakeEvent) => ({ wake_id: id, ...news });

/** A push passes through a stranger's hands, so it holds no words. */
function pushFor({ id, news }: WakeEvent): Push {
  const { kind, expires_at, notice_id, channel_id, actor_user_id: from_user_id, data = {} } = news;
  const { scope, message_id, group_id, invitation_id } = data;
  const ids = { scope, message_id, group_id, notice_id, channel_id, from_user_id, invitation_id };
  const given = Object.entries({ wake_id: id, kind, expires_at, ...ids }).filter(([, value]) => value);
  return Object.fromEntries(given.map(([key, value]) => [key, String(value)]));
}
