import { distinctUntilChanged, map, type Observable } from 'rxjs';
import { Doing } from './Doing.ts';

/**
 * `now`: it opens, over whatever is there. `beside`: it shows itself without a sound, and what they do goes on.
 * `later`: it waits until that is over; what the person asked for themselves is refused, in words.
 */
export type Turn = 'now' | 'beside' | 'later';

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
};

/**
 * Who may interrupt whom. An SOS comes first, then talk, then a call, then everything else. A call for help is not
 * listed: it never waits.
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
  },
  invitation: {
    sos: 'later',
    failedSos: 'later',
    voiceForHelp: 'now',
    anybodysSos: 'now',
    speaking: 'later',
    ringing: 'later',
    inCall: 'now',
    inASheet: 'now',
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
  },
  /** To the channel that they had lost. Whoever hears a call for help, or is heard, stays where they are. */
  wayBack: {
    sos: 'later',
    failedSos: 'now',
    voiceForHelp: 'now',
    anybodysSos: 'later',
    speaking: 'later',
    ringing: 'later',
    inCall: 'later',
    inASheet: 'now',
  },
  otherAccount: { ...elsewhere, speaking: 'later' },
  otherWindow: elsewhere,
  headsetTest: elsewhere,
} satisfies Record<string, Rule>;

export type Newcomer = keyof typeof rules;

/** When several things are under way, the one that asks for the most patience decides. */
export function turnOf(newcomer: Newcomer): Turn {
  const turns = Doing.now().map((doing) => rules[newcomer][doing]);
  if (turns.includes('later')) return 'later';
  return turns.includes('beside') ? 'beside' : 'now';
}

/** Its turn now, and each time it changes. */
export const turnsOf = (newcomer: Newcomer): Observable<Turn> =>
  Doing.changes.pipe(
    map(() => turnOf(newcomer)),
    distinctUntilChanged(),
  );
