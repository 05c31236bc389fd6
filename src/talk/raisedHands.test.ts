/*
 * Checks whose names whoWantsToBeHeard gives for a channel, and how summariseHands turns such a
 * list into one sentence.
 */
import { expect, it } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { Participant } from '../channel/records/Participant.ts';
import { summariseHands, whoWantsToBeHeard } from './raisedHands.ts';

const member = (user_id: number, name: string, hand_raised = false, socket_id = `s${user_id}`) =>
  Participant.fromJson({ user_id, name, hand_raised, socket_id }) ?? expect.fail('This is no member.');

it('names everybody whose hand is up once, and this person first', () => {
  const participants = [
    member(1, 'Ada', true),
    member(1, 'Ada', true, 'her-tablet'),
    member(2, 'Ben', true),
    member(3, ' '),
    member(4, 'Me'),
  ];
  // What was told last counts.
  const handStatus = new Map([
    ['s2', false],
    ['s3', true],
    ['s4', true],
  ]);
  // Both of Ada's sockets give one name. Ben joined with his hand up, but the map says it is down
  // since; the third has a blank name and becomes "Someone".
  expect(whoWantsToBeHeard({ participants, handStatus }, 's4')).toEqual(['You', 'Ada', 'Someone']);
});

// From three names on, two are written out and the rest counted: 4 names leave 4 - 2 = 2 more.
it.each([
  [['You'], 'You have a hand up'],
  [['Ada'], 'Ada has a hand up'],
  [['Ada', 'Ben'], 'Ada, Ben have their hands up'],
  [['You', 'Ada', 'Ben', 'Cy'], 'You, Ada and 2 more have their hands up'],
])('says of %j: %s', (names, words) => {
  expect(summariseHands(names)).toBe(words);
});
