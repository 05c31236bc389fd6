/*
 * Checks that raw live events become typed ones, and that unknown names or payloads that are no
 * objects are passed over without an error.
 */
import { expect, it } from 'vitest';
import { LiveEvent } from './LiveEvent.ts';

it('reads an event of the account', () => {
  // The numeric event_id becomes text, but the sequence "4" becomes null, because a sequence must
  // arrive as a number.
  const event = LiveEvent.tryParse('live:channel-changed', {
    event_id: 12,
    sequence: '4',
    channel_id: ' c1 ',
    data: { operation: 'deleted' },
  });
  expect(event).toEqual({
    name: 'live:channel-changed',
    eventId: '12',
    sequence: null,
    accountId: null,
    channelId: 'c1',
    data: { operation: 'deleted' },
  });
  expect(event && LiveEvent.operation(event)).toBe('deleted');
});

// Names are compared with their case, so "live:Message" is unknown. Unreadable data becomes an
// empty object and doesn't cost the event itself.
it('passes over other names and payloads without an object', () => {
  expect(LiveEvent.tryParse('live:Message', {})).toBeNull();
  expect(LiveEvent.tryParse('live:message', [{}])).toBeNull();
  expect(LiveEvent.tryParse('live:message', { data: 'none' })?.data).toEqual({});
});
