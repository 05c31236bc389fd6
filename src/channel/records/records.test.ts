/*
 * Checks how the channel records read payloads and write them. The first tests give fromJson mixed
 * spellings, wrong types, impossible coordinates and overlong texts. The last one sends wire
 * objects through fromJson and toJson by way of expectSame, so a key that is renamed on one side
 * only makes it fail.
 */
import { describe, expect, it } from 'vitest';
import { HandStatusMessage } from './HandStatusMessage.ts';
import { Participant } from './Participant.ts';
import { PrivatePttMessage } from './PrivatePttMessage.ts';
import { PttMessage } from './PttMessage.ts';
import { ReceiveUsersLocations } from './ReceiveUsersLocations.ts';
import { RoomProducer } from './RoomProducer.ts';
import { SosModel } from './SosModel.ts';
import { WhisperModel } from './WhisperModel.ts';

describe('Participant', () => {
  it('reads both spellings, the first one that was sent, and only true as true', () => {
    // The empty socket_id was sent, so it wins over 'b', while the null whisper_closed gives way
    // to whisperClosed. The text 'true' isn't true and leaves the hand down. The blank avatar is
    // passed over for image, which comes back trimmed.
    const sent = {
      socket_id: '',
      socketId: 'b',
      name: 7,
      hand_raised: 'true',
      audioMuted: true,
      whisper_closed: null,
      whisperClosed: true,
      linkQuality: 'weak',
      avatar: ' ',
      image: ' face.png ',
    };
    expect(Participant.fromJson(sent)).toEqual({
      socketId: '',
      name: '7',
      avatarUrl: 'face.png',
      userId: null,
      handRaised: false,
      audioMuted: true,
      whisperClosed: true,
      linkQuality: 'weak',
      linkProtocol: '',
    });
  });

  // In the third case 'kim' has no digits and 0 counts as no id, so the search gets as far as
  // userId and gives 3. In the last one no key is left, which gives null.
  it.each([
    [{ account_id: 42 }, 42],
    [{ account_id: ' ', user_id: 'user-7' }, 7],
    [{ account_id: 'kim', accountId: 0, userId: '3' }, 3],
    [{ account_id: 'kim', user_id: 0 }, null],
  ])('finds the person in %j', (sent, userId) => {
    expect(Participant.fromJson(sent)?.userId).toBe(userId);
  });
});

it('a place is read from where it was sent, each coordinate by itself, and one that can’t be is none', () => {
  const sos = (sent: object) => {
    const { latitude, longitude } = SosModel.fromJson(sent) ?? {};
    return [latitude, longitude];
  };
  // Latitude 59.4 comes from location and beats the flat 1; location has no longitude, so the flat
  // '24.7' fills in.
  expect(sos({ location: { latitude: 59.4 }, latitude: 1, longitude: '24.7' })).toEqual([59.4, 24.7]);
  expect(sos({ location: 'harbour', latitude: '-1e1', longitude: '10' })).toEqual([-10, 10]);
  // Latitude 54 is good each time, yet both come back null: half a place is none. 180.1 lies just
  // past the range, and '0x10' shows that hexadecimal text isn't taken as a number.
  for (const longitude of ['0x10', 1e300, 180.1, Number.NaN, undefined])
    expect(sos({ location: { latitude: 54, longitude } })).toEqual([null, null]);

  expect(ReceiveUsersLocations.fromJson({ location: 'harbour' })).toBeNull();
  // Unlike 'harbour' above, these still give a record: a location that is missing or out of range
  // reads as zero.
  for (const location of [undefined, { latitude: 54, longitude: 1e15 }, { latitude: 91, longitude: 10 }])
    expect(ReceiveUsersLocations.fromJson({ location })?.location).toMatchObject({
      latitude: 0,
      longitude: 0,
    });
});

it('takes no more of a message than somebody reads, also where it is a list of texts', () => {
  // Each of the 90 texts is 5 × 2000 = 10,000 characters long, so the list holds 900,000 and has
  // to come back as 10,000.
  const message = Array.from({ length: 90 }, () => 'Help '.repeat(2000));
  for (const record of [PttMessage, PrivatePttMessage])
    expect(record.fromJson({ message })?.message?.length).toBe(10_000);
});

it('writes what other clients read', () => {
  const member = { room: 'r', name: 'Kim', socket_id: 's' };
  expectSame(HandStatusMessage, { ...member, status: true });
  expectSame(WhisperModel, { ...member, target: 't', producer_id: 'p' });
  expectSame(PrivatePttMessage, { ...member, message: 'Help', receiver: 't' });
  expectSame(RoomProducer, { socket_id: 's', name: null, producer: 'p' });
  expectSame(ReceiveUsersLocations, {
    ...member,
    location: { latitude: 1, longitude: 2, source: 'geolocation' },
  });
  // Without coordinates the location key has to stay away altogether: toEqual overlooks undefined,
  // but not a null that was never sent.
  expectSame(SosModel, member);
  expectSame(SosModel, { ...member, location: { latitude: 1, longitude: 2 } });
  expectSame(Participant, { socket_id: 's', name: 'Kim' });
  expectSame(Participant, { socket_id: 's', name: 'Kim', user_id: 7, avatar_url: 'face.png' });
});

/** What was read is written as it was sent. */
function expectSame<T>(
  record: { fromJson(payload: unknown): T | null; toJson(value: T): unknown },
  sent: unknown,
): void {
  // A payload that can't be read gives null, which then fails the comparison instead of throwing
  // in toJson.
  const value = record.fromJson(sent);
  expect(value && record.toJson(value)).toEqual(sent);
}
