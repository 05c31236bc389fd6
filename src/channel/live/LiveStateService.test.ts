/*
 * Checks which changes the app hears of for the server's events, and which events are dropped or
 * turned into a refill. Events go in through `tell`, pass the gate that counts them, and come out
 * as short texts of action and channel. The texts start afresh with each `tell`, but the service
 * keeps its count and the ids it has seen until the test ends. So the order of the calls within a
 * test matters.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { PersonPictureStore } from '../../account/pictures/PersonPictureStore.ts';
import { OwnProfileSignal } from '../../account/profile/OwnProfileSignal.ts';
import { LiveStateService } from './LiveStateService.ts';

let service: LiveStateService;
let told: string[];

beforeEach(() => {
  service = new LiveStateService();
  told = [];
  // Changes are published while `handle` runs, so `tell` can look at the list as soon as it
  // returns.
  service.changes.subscribe(({ action, channelId }) =>
    told.push(channelId ? `${action} ${channelId}` : action),
  );
});

/** What the app is told of these events. */
function tell(...events: [name: string, payload: object][]): string[] {
  told = [];
  for (const [name, payload] of events) {
    const before = told.length;
    // The returned value must agree with what was published: true exactly where something was
    // told.
    expect(service.handle(name, payload)).toBe(told.length > before);
  }
  return told;
}

/**
 * An empty event id is not remembered, so such a message is judged by its number alone. With null
 * for the number, only the id counts.
 */
const message = (sequence: number | null, event_id = '') =>
  ['live:message', { sequence, event_id, channel_id: 'a' }] as [string, object];

describe('LiveStateService', () => {
  it.each([
    ['live:membership-changed', 'added', 'channelGained 7'],
    ['live:membership-changed', 'removed', 'channelLost 7'],
    ['live:membership-changed', 'role_changed', 'channelUpdated 7'],
    ['live:membership-changed', 'moved', 'refillNeeded'],
    ['live:channel-changed', 'disabled', 'channelLost 7'],
    ['live:channel-changed', 'renamed', 'channelUpdated 7'],
    ['live:account-changed', 'added', 'accountUpdated'],
    ['live:notice-stopped', '', 'noticeStopped'],
    ['live:channel-invite', '', 'channelInviteMoved 7'],
  ])('%s with "%s" means %s', (name, operation, change) => {
    // The channel in `data` goes before the one of the event itself, so 7 is expected and not "a".
    // Actions that are about no channel drop both.
    expect(tell([name, { channel_id: 'a', data: { operation, channel_id: 7 } }])).toEqual([change]);
  });

  it('tells each change once, and asks for a refill where one is missing', () => {
    expect(tell(message(1), message(2), message(3), message(3), message(2))).toHaveLength(3);
    // After 3 the number 6 shows that 4 and 5 are missing. The refill takes the place of message
    // 6, and 7 follows as usual.
    expect(tell(message(6), message(7))).toEqual(['refillNeeded', 'messageArrived a']);
    // The id is looked at before the number, so message 8 is dropped as a repeat and the count
    // stays at 7.
    expect(tell(message(null, 'x'), message(null, 'x'), message(8, 'x'))).toEqual(['messageArrived a']);
  });

  it('counts anew only after a new line has been opened', () => {
    tell(message(1, 'a'), message(2, 'b'));
    service.lineOpened();
    // The repeat of "b" is dropped by its id and does not use up the new line. Then 1 is not above
    // 2, so the count starts over; the second 1 is old, and 2 follows.
    expect(tell(message(2, 'b'), message(1, 'c'), message(1, 'd'), message(2, 'e'))).toHaveLength(2);
    service.lineOpened();
    // A new line alone does not reset the count: 3 simply follows 2, and its repeat is dropped.
    expect(tell(message(3), message(3))).toEqual(['messageArrived a']);
    service.lineOpened();
    // The first of the new count was missed, and so was the fourth.
    expect(tell(message(2), message(3), message(5))).toEqual([
      'refillNeeded',
      'messageArrived a',
      'refillNeeded',
    ]);
  });

  it.each([
    ['counted with the others', 2, 3],
    ['given the number of the event before', 1, 2],
  ])('misses nothing where alerts are %s', (_how, sequence, next) => {
    const alert = ['live:alert', { sequence, event_id: 'x' }] as [string, object];
    // In the first row the alert must move the count to 2, or message 3 would look like a gap. In
    // the second it repeats number 1 and leaves the count alone.
    expect(tell(message(1), alert, message(next))).toEqual([
      'messageArrived a',
      'alertRaised',
      'messageArrived a',
    ]);
  });

  it('forgets an event after 200 others', () => {
    const others = Array.from({ length: 200 }, (_, index) => message(null, `${index}`));
    // The 200 others push out "first", while "1" is still remembered. So 201 of the 202 messages
    // are told.
    expect(tell(message(null, 'first'), ...others, message(null, '1'))).toHaveLength(201);
    expect(tell(message(null, 'first'))).toHaveLength(1);
  });

  it('lets every alert through once, however late and by whichever way it comes', () => {
    tell(message(9));
    const alert = (event_id: string, wake_id?: string) =>
      ['live:alert', { sequence: 3, event_id, data: { wake_id } }] as [string, object];
    // Number 3 is long past after 9, yet alerts are not dropped for that. The first two share a
    // wake id, and the last two, which have none, share an event id.
    expect(tell(alert('1', 'wake'), alert('2', 'wake'), alert('3'), alert('3'))).toHaveLength(2);
  });

  it('counts anew for the next account, whose server may have sent fewer events', async () => {
    tell(message(5000));
    expect(tell(message(12))).toEqual([]);
    service.forget();
    // The first number of a fresh count may be any, so 12 is no gap and asks for no refill.
    expect(tell(message(12), message(13))).toEqual(['messageArrived a', 'messageArrived a']);
  });

  it('has changed pictures fetched anew', () => {
    const forget = vi.spyOn(PersonPictureStore.instance, 'somebodyChangedTheirPicture');
    // The revision is shared by the whole app and earlier tests may have moved it, so only the
    // difference counts.
    const ownProfile = OwnProfileSignal.revision.value;
    tell(
      ['live:members-changed', { data: { operation: 'avatar', user_id: '42' } }],
      ['live:members-changed', { data: { operation: 'joined', user_id: 43 } }],
      ['live:account-changed', { data: { changed: ['name'] } }],
      ['live:account-changed', { data: { changed: ['name', 'picture'] } }],
    );
    // A changed name leaves the pictures alone, and 0 is the user id of the account as it stands
    // here. Both account events still move the profile's revision.
    expect(forget.mock.calls).toEqual([[42], [0]]);
    expect(OwnProfileSignal.revision.value).toBe(ownProfile + 2);
  });

  it('ignores what is no live event', () => {
    expect(tell(['live:weather', {}], ['live:message', []])).toEqual([]);
  });
});
