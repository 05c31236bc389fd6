import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import { PressOutcome } from '../../diagnostics/PressOutcome.ts';
import { readObject } from '../../host/readers.ts';
import { type JsonObject, textForm, unreadable } from '../../network/contractReaders.ts';
import { readWhole } from '../../network/readWhole.ts';
import { median } from '../median.ts';

/** How a test went, as its rows spell it. */
export type TestVerdict = 'good' | 'someLost' | 'noneArrived' | 'nothing';

type Tally = Readonly<Record<string, number>>;

/** What became of the headset presses of one test. */
export interface PressSummary {
  /** The presses that the person counted. */
  readonly marked: number;
  /** Those that reached the phone. */
  readonly arrived: number;
  /** Presses that a headset sent once more. */
  readonly copies: number;
  /** Those that the phone made something of. */
  readonly decided: number;
  readonly intents: Tally;
  readonly reasons: Tally;
  /** Those that the phone handed to the app. */
  readonly received: number;
  /** Those that the app acted on. */
  readonly acted: number;
  readonly talkStarted: number;
  readonly floorRefused: number;
  readonly sosRaised: number;
  readonly talkStopped: number;
  readonly sosCancelled: number;
  readonly outcomes: Tally;
  readonly notOnAChannel: number;
  /** From the press to the phone's decision. */
  readonly medianDecideMs: number | null;
  /** From there to the app. */
  readonly medianToAppMs: number | null;
  /** From there to the open microphone. */
  readonly medianToTalkMs: number | null;
}

/** Presses without a time of their own are one when they come so close together. */
const samePressWithin = 150;

export const PressSummary = {
  /** Takes the rows in the order in which they were written. */
  of(rows: readonly LiveDebugEvent[]): PressSummary {
    const named = (key: string) => rows.filter(({ cat, name }) => `${cat}/${name}` === key);
    const ofThePress = pressesIn(rows);

    const decisions = named('headset/decision');
    const withIntent = decisions.filter(({ data }) => intentOf(data) !== 'none');
    const sent = [...withIntent, ...named('headset/deferred_sent')];
    const acting = named('headset/dravel_acting');
    const talks = named('ptt/transmit.start');
    const actingBefore = ({ seq, data }: LiveDebugEvent) =>
      acting.findLast((row) => row.corr !== null && row.corr === data.near_press && row.seq < seq);

    const reasonOf = (row: LiveDebugEvent) => ofThePress(row, 'decision')?.data.reason;
    const presses = named('headset/ingress').filter(
      (row) => row.data.edge === 'DOWN' || reasonOf(row) === 'tap_from_release',
    );
    const isCopy = copyFinder();
    const arrived = presses.filter((row) => reasonOf(row) !== 'copy_of_down' && !isCopy(row));

    const counted = named('marker/pressed_count').map(({ data }) => readWhole(data.count) ?? 0);
    return {
      marked: counted.reduce((sum, count) => sum + count, named('marker/i_pressed').length),
      arrived: arrived.length,
      copies: presses.length - arrived.length,
      decided: withIntent.length,
      intents: tally(sent.map(({ data }) => intentOf(data))),
      reasons: tally(decisions.map(({ data }) => textForm(data.reason))),
      received: named('headset/dravel_received').length,
      acted: acting.length,
      talkStarted: talks.length,
      floorRefused: named('floor/floor.press_refused').length,
      sosRaised: named('sos/sos.headset_raised').length,
      talkStopped: named('ptt/bloc.toggle_received').filter(({ data }) => data.becomes === 'stop').length,
      sosCancelled: named('sos/sos.headset_cancelled').length,
      outcomes: tally(named('headset/press_outcome').map(({ data }) => textForm(data.outcome ?? 'unknown'))),
      notOnAChannel: arrived.filter((row) => reasonOf(row) === 'not_on_a_channel').length,
      medianDecideMs: median(withIntent.flatMap((row) => between(ofThePress(row, 'ingress'), row))),
      medianToAppMs: median(sent.flatMap((row) => between(row, ofThePress(row, 'dravel_received')))),
      medianToTalkMs: median(talks.flatMap((row) => between(actingBefore(row), row))),
    };
  },

  verdict(summary: PressSummary): TestVerdict {
    if (summary.arrived === 0) return summary.marked === 0 ? 'nothing' : 'noneArrived';
    return lost(summary) > 0 || notActed(summary) > 0 ? 'someLost' : 'good';
  },

  /** By what came of the presses: the microphone may also open without one. */
  talksStarted: ({ outcomes }: PressSummary): number => outcomes[PressOutcome.talkStarted] ?? 0,

  talksStopped: ({ outcomes }: PressSummary): number => outcomes[PressOutcome.talkStopped] ?? 0,

  toJson: (summary: PressSummary): JsonObject => ({
    marked: summary.marked,
    arrived: summary.arrived,
    copies: summary.copies,
    decided: summary.decided,
    intents: summary.intents,
    reasons: summary.reasons,
    dravel_received: summary.received,
    acted: summary.acted,
    talk_started: summary.talkStarted,
    floor_refused: summary.floorRefused,
    sos_raised: summary.sosRaised,
    talk_stopped: summary.talkStopped,
    sos_cancelled: summary.sosCancelled,
    outcomes: summary.outcomes,
    not_on_a_channel: summary.notOnAChannel,
    lost: lost(summary),
    not_acted: notActed(summary),
    median_decide_ms: summary.medianDecideMs,
    median_to_dravel_ms: summary.medianToAppMs,
    median_to_talk_ms: summary.medianToTalkMs,
  }),

  /** What is missing counts as none. Fails where a number is something else: the verdict would be wrong. */
  fromJson(json: JsonObject): PressSummary {
    const count = (key: string) => numberIn(json, key) ?? 0;
    const counts = (key: string) => {
      const words = readObject(json[key]) ?? {};
      return Object.fromEntries(Object.keys(words).map((word) => [word, numberIn(words, word) ?? 0]));
    };
    return {
      marked: count('marked'),
      arrived: count('arrived'),
      copies: count('copies'),
      decided: count('decided'),
      intents: counts('intents'),
      reasons: counts('reasons'),
      received: count('dravel_received'),
      acted: count('acted'),
      talkStarted: count('talk_started'),
      floorRefused: count('floor_refused'),
      sosRaised: count('sos_raised'),
      talkStopped: count('talk_stopped'),
      sosCancelled: count('sos_cancelled'),
      outcomes: counts('outcomes'),
      notOnAChannel: count('not_on_a_channel'),
      medianDecideMs: numberIn(json, 'median_decide_ms'),
      medianToAppMs: numberIn(json, 'median_to_dravel_ms'),
      medianToTalkMs: numberIn(json, 'median_to_talk_ms'),
    };
  },
};

const lost = ({ marked, arrived }: PressSummary) => Math.max(0, marked - arrived);
const notActed = ({ decided, acted }: PressSummary) => Math.max(0, decided - acted);

const intentOf = ({ intent }: JsonObject) => textForm(intent ?? 'none');

/** Finds the first row of a name that the same press has left. */
function pressesIn(rows: readonly LiveDebugEvent[]) {
  const firsts = new Map<string, LiveDebugEvent>();
  for (const row of rows) {
    const key = `${row.corr}/${row.name}`;
    if (row.corr !== null && !firsts.has(key)) firsts.set(key, row);
  }
  return ({ corr }: LiveDebugEvent, name: string) => firsts.get(`${corr}/${name}`);
}

/** Wants every press once, in order. */
function copyFinder(): (press: LiveDebugEvent) => boolean {
  const seen = new Set<string>();
  let last = Number.NEGATIVE_INFINITY;
  return ({ t, data }) => {
    const downTime = readWhole(data.down_time) ?? 0;
    if (downTime === 0) {
      const isCopy = t - last < samePressWithin;
      last = t;
      return isCopy;
    }
    const press = `${textForm(data.key)}|${downTime}`;
    const isCopy = seen.has(press);
    seen.add(press);
    return isCopy;
  };
}

function tally(words: readonly string[]): Tally {
  const counts = new Map<string, number>();
  for (const word of words) counts.set(word, (counts.get(word) ?? 0) + 1);
  return Object.fromEntries(counts);
}

const between = (from: LiveDebugEvent | undefined, to: LiveDebugEvent | undefined): number[] =>
  from && to ? [to.t - from.t] : [];

function numberIn(json: JsonObject, key: string): number | null {
  const value = json[key] ?? null;
  return value === null ? null : (readWhole(value) ?? unreadable(`${key} must be a number.`));
}
