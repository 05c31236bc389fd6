import { distinctUntilChanged, map, type Observable } from 'rxjs';
import { Doing } from './Doing.ts';

/**
 * `now`: it opens, over whatever is there. `soon`: it is heard at once, and a card shows it until it can open.
 * `beside`: only the card does, without a sound, and what they do goes on. `later`: it waits until that is over; what the
 * person asked for themselves is refused, in words.
 */
export type Turn = (typeof turns)[number];

/** The most patient one last. */
const turns = ['now', 'soon', 'beside', 'later'] as const;

type Rule = Readonly<Record<Doing, Turn>>;

/** The app is wanted for something else, which would end what the person is doing. */
const elsewhere: Rule = {
  sos: 'later',
  failedSos: 'later',
  voiceForHelp: 'later',
  anybodysSos: 'now',
  speaking: 'now',
  ringing: 'later',
  inCall: 'later',
  inASheet: 'now',
  writing: 'now',
};

/** What the app has to say or to ask can wait until the person has time for it. */
const whenFree: Rule = {
  sos: 'later',
  failedSos: 'later',
  voiceForHelp: 'later',
  anybodysSos: 'later',
  speaking: 'later',
  ringing: 'later',
  inCall: 'later',
  inASheet: 'later',
  writing: 'later',
};

/**
 * Who may interrupt whom: whatever comes without the person's doing has its rule here. An SOS comes first, then talk, then a
 * call, then everything else. A call for help is not listed: it never waits. A page that comes so opens with
 * `opensByItself`, and open sheets wait under it as they were left.
 */
export const rules = {
  call: {
    sos: 'beside',
    // Somebody who calls back is help: from here on the phone rings again.
    failedSos: 'now',
    voiceForHelp: 'now',
    anybodysSos: 'now',
    speaking: 'beside',
    ringing: 'now',
    inCall: 'later',
    inASheet: 'now',
    writing: 'soon',
  },
  invitation: {
    sos: 'later',
    failedSos: 'later',
    voiceForHelp: 'later',
    // Its page would hide who needs help, and where.
    anybodysSos: 'beside',
    speaking: 'later',
    ringing: 'later',
    inCall: 'now',
    inASheet: 'now',
    writing: 'beside',
  },
  dueNotice: { ...whenFree, anybodysSos: 'beside' },
  /** For leave to use the microphone, for example. */
  firstQuestion: whenFree,
  /** The server has to prove itself again, on a page that takes the place of all others. */
  newProof: {
    sos: 'later',
    failedSos: 'now',
    voiceForHelp: 'later',
    anybodysSos: 'later',
    speaking: 'later',
    ringing: 'later',
    inCall: 'later',
    inASheet: 'now',
    writing: 'later',
  },
  /** What a notification leads to. */
  pressedNotice: {
    sos: 'beside',
    failedSos: 'beside',
    voiceForHelp: 'beside',
    anybodysSos: 'now',
    speaking: 'now',
    ringing: 'beside',
    inCall: 'beside',
    inASheet: 'now',
    writing: 'now',
  },
  /** To the channel that they had lost. Whoever hears a call for help, or is heard, stays where they are. */
  wayBack: {
    sos: 'later',
    failedSos: 'now',
    voiceForHelp: 'later',
    anybodysSos: 'later',
    speaking: 'later',
    ringing: 'later',
    inCall: 'later',
    inASheet: 'now',
    writing: 'now',
  },
  /** The same, for whoever calls for help on no channel: nobody hears them before they are there. */
  wayToHelp: { ...elsewhere, sos: 'now', failedSos: 'now', voiceForHelp: 'now' },
  otherAccount: { ...elsewhere, speaking: 'later' },
  /** The app moves to another window. An SOS that has failed goes along, and is told of there. */
  otherWindow: { ...elsewhere, failedSos: 'now' },
  /** The app stops until it is updated, and nobody could press "Try again". */
  newVersion: elsewhere,
  headsetTest: elsewhere,
} satisfies Record<string, Rule>;

export type Newcomer = keyof typeof rules;

/** When several things are under way, the one that asks for the most patience decides. */
export function turnOf(newcomer: Newcomer): Turn {
  const asked = Doing.now().map((doing) => rules[newcomer][doing]);
  return turns.findLast((turn) => asked.includes(turn)) ?? 'now';
}

/** Its turn now, and each time it changes. */
export const turnsOf = (newcomer: Newcomer): Observable<Turn> =>
  Doing.changes.pipe(
    map(() => turnOf(newcomer)),
    distinctUntilChanged(),
  );
