/*
 * Rows enter through `see`, which sorts them by category and name. Rows from the host describe a
 * press and are remembered by `corr`; an acting row then opens a wait of limited time, and the
 * next fitting talk or SOS row, or else a timer, settles it. A talk that has started stays open a
 * while longer for its microphone timing and a possible refusal. Results leave through the two
 * callbacks given to the constructor, and `reset` clears the state between captures.
 */
import { readInt } from '../host/readers.ts';
import { type JsonObject, textForm } from '../network/contractReaders.ts';
import type { LiveDebugEvent } from './LiveDebugEvent.ts';
import { PressOutcome } from './PressOutcome.ts';

const pressesKept = 400;
/**
 * Milliseconds from the app acting on a press to the row that shows an effect.
 */
const effectWithin = 1_500;
/** For the microphone to start, or the floor to be refused. */
const talkSettlesWithin = 5_000;

/** A key event, as the host saw it. */
interface Press {
  readonly at: number;
  readonly data: JsonObject;
}

interface Moment {
  readonly corr: string | null;
  readonly at: number;
}

interface Waiting extends Moment {
  readonly action: 'pttToggle' | 'headsetSos';
}

type Write = (corr: string | null, data: JsonObject) => void;

/** Joins the rows that one headset press leaves behind into what came of it, and how long that took. */
export class PressOutcomes {
  /** The headset test that is running. */
  test: string | null = null;

  private readonly onOutcome: Write;
  private readonly onTiming: Write;
  /**
   * Numbers the outcomes since the last `reset`. A refusal doesn't count up; it carries the
   * current number.
   */
  private n = 0;
  private readonly presses = new Map<string | null, Press>();
  private readonly offChannelSeen = new Set<string>();
  private readonly emitted = new Set<string>();
  /**
   * At most one press waits at a time; a newer acting row takes its place.
   */
  private waiting: Waiting | null = null;
  private waitTimer: ReturnType<typeof setTimeout> | undefined;
  /** The last start of a talk: once until its microphone starts, once until its floor is refused. */
  private audio: Moment | null = null;
  private talk: Moment | null = null;

  constructor(onOutcome: Write, onTiming: Write) {
    this.onOutcome = onOutcome;
    this.onTiming = onTiming;
  }

  /**
   * Must be given every row in order. The callbacks may record rows that come back in here; their
   * names match no case, so this doesn't loop.
   */
  see({ cat, name, corr, t, data }: LiveDebugEvent): void {
    switch (`${cat}/${name}`) {
      case 'headset/ingress':
        if (corr !== null) this.arrived(corr, { at: t, data });
        break;
      case 'headset/decision':
        if (corr !== null) this.decided(corr, t, data);
        break;
      case 'headset/deferred_sent':
        // A row without `sent` counts as sent and leaves the outcome open.
        if (corr !== null && (data.sent ?? 'sent') !== 'sent') this.emit(corr, PressOutcome.notActed, t);
        break;
      case 'headset/dravel_acting':
        this.acting(corr, t, data.action);
        break;
      case 'ptt/bloc.toggle_received':
        this.toggled(t, data.becomes === 'start');
        break;
      case 'sos/sos.headset_raised':
        if (this.waiting?.action === 'headsetSos') this.settle(PressOutcome.sosRaised, t);
        break;
      case 'sos/sos.headset_cancelled':
        this.settle(PressOutcome.sosCancelled, t);
        break;
      case 'sos/sos.headset_ended':
        this.settle(PressOutcome.sosEnded, t);
        break;
      case 'ptt/bloc.headset_answered':
        this.settle(PressOutcome.answered, t);
        break;
      case 'ptt/transmit.start':
        this.microphoneStarted(t);
        break;
      case 'floor/floor.press_refused':
        this.floorRefused(t);
        break;
    }
  }

  /**
   * Clears `test` as well, so a test has to set it after the capture has begun.
   */
  reset(): void {
    this.n = 0;
    for (const all of [this.presses, this.offChannelSeen, this.emitted]) all.clear();
    this.stopWaiting();
    this.talk = null;
    this.audio = null;
    this.test = null;
  }

  private arrived(corr: string, press: Press): void {
    this.presses.set(corr, press);
    // A Map iterates in order of insertion, so the first key is the oldest. An outcome for a
    // forgotten press is still written, but without its key and `from_press_ms`.
    if (this.presses.size > pressesKept) this.presses.delete(this.presses.keys().next().value ?? null);
  }

  private decided(corr: string, t: number, { reason, intent, sent }: JsonObject): void {
    const press = this.presses.get(corr);
    // Comes before the check below: where both apply to one `corr`, the first outcome emitted is
    // the one that stands.
    if (press?.data.edge === 'DOWN' && reason === 'not_on_a_channel') this.offChannel(corr, press);
    // With "-" it is held back, and a later row says what became of it.
    const wasNotSent = !['sent', '-'].includes(textForm(sent ?? '-'));
    if ((intent ?? 'none') !== 'none' && wasNotSent) this.emit(corr, PressOutcome.notActed, t);
  }

  /** The host may report one physical press under several ids. */
  private offChannel(corr: string, { at, data }: Press): void {
    const down = readInt(data.down_time);
    // Two ids with the same key and a down time of 5000 give the same text, so the second is
    // passed over. A missing or zero down time identifies nothing, and the `corr` stands in.
    const physical = down ? `${textForm(data.key)}|${down}` : corr;
    if (this.offChannelSeen.has(physical)) return;
    this.offChannelSeen.add(physical);
    this.emit(corr, PressOutcome.ignoredOffChannel, at);
  }

  private acting(corr: string | null, at: number, action: unknown): void {
    // Judged by row times, as the timer may not have run yet: a wait from 1000 is settled by an
    // acting row at 2600, since 1600 is over the limit.
    if (this.waiting && at - this.waiting.at >= effectWithin) this.settle(PressOutcome.notActed, at);
    if (action !== 'pttToggle' && action !== 'headsetSos') return;
    this.stopWaiting();
    this.waiting = { corr, action, at };
    // No row marks the moment when nothing happens, so the timer supplies the time itself.
    this.waitTimer = setTimeout(() => this.settle(PressOutcome.notActed, Date.now()), effectWithin);
  }

  private toggled(t: number, starts: boolean): void {
    const { waiting } = this;
    if (waiting?.action !== 'pttToggle' || t - waiting.at > effectWithin) return;
    this.settle(starts ? PressOutcome.talkStarted : PressOutcome.talkStopped, t);
    if (!starts) return;
    // Without a `corr`, later rows couldn't be tied to a press, so nothing stays open, not even an
    // earlier talk.
    this.talk = waiting.corr === null ? null : { corr: waiting.corr, at: t };
    this.audio = this.talk;
  }

  private microphoneStarted(t: number): void {
    const { audio } = this;
    if (!audio || t - audio.at > talkSettlesWithin) return;
    // Only the first microphone start after a talk is timed. With the press at 1000, the talk at
    // 1200 and the microphone at 1500, the row says 500 from press and 300 from talk.
    this.audio = null;
    this.onTiming(audio.corr, {
      ...since('audio_from_press_ms', this.presses.get(audio.corr)?.at, t),
      audio_from_talk_ms: t - audio.at,
    });
  }

  private floorRefused(t: number): void {
    const { talk } = this;
    if (!talk || t - talk.at >= talkSettlesWithin) return;
    this.talk = null;
    this.emit(talk.corr, PressOutcome.refused, t, talk.at);
  }

  private settle(outcome: PressOutcome, t: number): void {
    // Read before `stopWaiting` clears it. With nothing waiting, the row leads to no outcome.
    const { waiting } = this;
    this.stopWaiting();
    if (waiting) this.emit(waiting.corr, outcome, t, waiting.at);
  }

  private stopWaiting(): void {
    clearTimeout(this.waitTimer);
    this.waiting = null;
  }

  /** A press has one outcome. Only a refusal may follow it. */
  private emit(corr: string | null, outcome: PressOutcome, t: number, from?: number): void {
    const isFirst = outcome !== PressOutcome.refused;
    // Once `talk_started` has taken `a|first`, a later `not_acted` for `a` is discarded, while
    // `a|refused` can still pass once.
    const key = `${corr ?? ''}|${isFirst ? 'first' : outcome}`;
    if (this.emitted.has(key)) return;
    this.emitted.add(key);
    if (isFirst) this.n += 1;
    const press = this.presses.get(corr);
    this.onOutcome(corr, {
      n: this.n,
      outcome,
      ...since('ms', from ?? press?.at, t),
      ...since('from_press_ms', press?.at, t),
      ...(press && 'key' in press.data && { key: press.data.key }),
      ...(this.test !== null && { test: this.test }),
    });
  }
}

/**
 * Leaves the field out when the start is unknown or lies after `t`, so a duration is never
 * negative: 1200 to 1000 gives an empty object.
 */
function since(key: string, from: number | undefined, t: number): JsonObject {
  return from !== undefined && from <= t ? { [key]: t - from } : {};
}
