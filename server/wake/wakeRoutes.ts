/*
 * Lets a device fetch the wake events that it has missed, mark them as handled, and subscribe or
 * unsubscribe a phone for pushes. Nothing is removed from the list of events here. Whether one is
 * still pending is worked out at each request, from what this device has seen, whether the event
 * was taken back or has run out, and the state of the message it tells of.
 */
import type { FastifyInstance } from 'fastify';
import { readList, readObject, readText } from '../../src/host/readers.ts';
import { whoAsks, whoseSession } from '../account/sessions.ts';
import type { Organisation, Person } from '../organisation/records.ts';
import type { PracticeServer } from '../PracticeServer.ts';
import { Refusal } from '../Refusal.ts';
import type { WakeEvent } from './records.ts';
import { wakeAnswer } from './wakeEvents.ts';

const pageSize = 100;
const done = { ok: true, data: {} };

export function wakeRoutes(api: FastifyInstance, { organisation }: PracticeServer): void {
  // Only the object is held on to. Its `subscriptions` are replaced by a new array below, so they
  // have to be read through `wake` each time.
  const { wake } = organisation;
  const eventsOf = ({ id }: Person) => wake.events.filter(({ personId }) => personId === id);

  api.get('/wake/pending', (request) => {
    const { person, session } = whoAsks(organisation, request);
    // A missing or unreadable `since` becomes 0. Ids begin at 1, so nothing is skipped then.
    const since = Number(readObject(request.query)?.since) || 0;
    const pending = eventsOf(person).filter(
      (event) =>
        event.id > since && !event.seenOn.includes(session.fingerprintHash) && holds(organisation, event),
    );
    // Oldest first. With 250 pending a device gets 100, and reaches the next by sending the last
    // id as `since`.
    return { ok: true, data: { events: pending.slice(0, pageSize).map(wakeAnswer) } };
  });

  api.post('/wake/seen', (request) => {
    const { person, session } = whoAsks(organisation, request);
    const ids = readList(readObject(request.body)?.wake_ids);
    // Goes through the person's own events, so the id of somebody else's is passed over without an
    // error.
    for (const { id, seenOn } of eventsOf(person)) {
      if (ids.includes(id) && !seenOn.includes(session.fingerprintHash)) seenOn.push(session.fingerprintHash);
    }
    return done;
  });

  /** A phone is woken for one account: the one that subscribed last. */
  api.post('/wake/subscribe', (request) => {
    const { person } = whoAsks(organisation, request);
    const body = readObject(request.body) ?? {};
    const token = readText(body.token)?.trim();
    if (!token || body.transport !== 'fcm' || body.platform !== 'android')
      throw new Refusal('request_malformed');
    wake.subscriptions = [
      ...wake.subscriptions.filter((one) => one.token !== token),
      { personId: person.id, token },
    ];
    return done;
  });

  api.post('/wake/unsubscribe', (request) => {
    const { person } = whoseSession(organisation, request);
    const token = readObject(request.body)?.token;
    // Both have to match: a phone that has since subscribed for another account keeps that
    // subscription.
    wake.subscriptions = wake.subscriptions.filter(
      (one) => one.token !== token || one.personId !== person.id,
    );
    return done;
  });
}

/** A message that was read or deleted is no news any more. */
function holds({ chat }: Organisation, { takenBack, news, personId }: WakeEvent): boolean {
  // News without a message, such as an SOS, finds none here, and is judged by being taken back or
  // running out.
  const message = chat.messages.find(({ id }) => id === news.data?.message_id);
  const isRead = message?.receipts.some((one) => one.personId === personId && one.readAt);
  const hasRunOut = news.expires_at && Date.parse(news.expires_at) <= Date.now();
  return !takenBack && !message?.deleted && !isRead && !hasRunOut;
}
