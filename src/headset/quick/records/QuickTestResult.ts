/*
 * Holds what one quick headset test found and derives its judgement on demand. The verdict, the
 * counts and the list of failed steps are computed from the plain record, mostly from its step
 * rows, and are not kept in it. summaryJson puts them beside the raw fields, and toJson adds the
 * whole gesture map and the step rows. fromJson takes back only the raw fields, so a stored
 * verdict or count is ignored and worked out anew.
 */
import { readObject } from '../../../host/readers.ts';
import { type JsonObject, textForm } from '../../../network/contractReaders.ts';
import { readWhole } from '../../../network/readWhole.ts';
import { HeadsetGestureMap } from './HeadsetGestureMap.ts';
import { QuickStep, type QuickStepKind } from './QuickStep.ts';

/**
 * These words are also the stored form: summaryJson writes them as they are and fromWire compares
 * with them. Renaming one would make results stored under the old word read as 'finished'.
 */
const ends = [
  'finished',
  'stopped_by_person',
  'not_on_a_channel',
  'left_page',
  'app_paused',
  'timed_out',
] as const;
/** Why a test ended. */
export type QuickEnd = (typeof ends)[number];

export const QuickEnd = {
  // A word that is not in the list reads as 'finished', so the verdict then depends on the steps
  // and talk counts instead of being 'some_lost' at once.
  fromWire: (value: unknown): QuickEnd => ends.find((end) => end === value) ?? 'finished',
};

/**
 * 'some_lost' covers several causes: an early end, a step that failed, talk that did not both
 * start and stop, or a countdown that ran out.
 */
export type QuickVerdict = 'good' | 'no_talk_gesture' | 'no_sos_gesture' | 'some_lost';

/** What one quick headset test found. Never changed. */
export interface QuickTestResult {
  /**
   * With null, canTalk and canSos both answer true, so only a map that is there can lead to a
   * verdict about a lacking gesture.
   */
  readonly gestureMap: HeadsetGestureMap | null;
  /** How many steps of each kind the plan had. */
  readonly singleOf: number;
  readonly doubleOf: number;
  readonly cancelOf: number;
  readonly sosPractice: boolean;
  /** Practice countdowns that ran out. */
  readonly practiceWouldSend: number;
  readonly talkStarted: number;
  readonly talkStopped: number;
  /** The median. */
  readonly pressToTalkMs: number | null;
  /** The rows that it came from. */
  readonly pressToTalkFrom: 'press_timing' | 'press_outcome' | null;
  /** The code of the support session that saw the test. */
  readonly session: string | null;
  /**
   * The source of counts and notWorked. After fromJson it can be shorter than what was stored, as
   * rows that can't be read are dropped.
   */
  readonly stepRows: readonly QuickStep[];
  readonly end: QuickEnd;
  /** Countdowns that the test took back in the person's place. */
  readonly safetyCancels: number;
  /** A real countdown ran out. */
  readonly sosRanOut: boolean;
  /**
   * Reported in the summary when true, but not weighed by the verdict.
   */
  readonly talkMayBeOn: boolean;
  /** How long the test took. */
  readonly ms: number;
}

/**
 * Goes by the step's own result and not by its retry, so a step that was 'missed' first does not
 * count here even if the second try worked.
 */
const worked = (steps: readonly QuickStep[]) => steps.filter(({ result }) => result === 'worked').length;

/** Worked out from the steps each time, so that a stored result can't contradict itself. */
export const QuickTestResult = {
  /** Also a step whose second try worked. */
  notWorked: ({ stepRows }: QuickTestResult): QuickStep[] =>
    stepRows.filter(({ result }) => result === 'missed' || result === 'wrong'),

  counts({ stepRows }: QuickTestResult) {
    // Extra and skipped steps are left out, so that the numbers can be held against the plan. Of
    // six planned taps with one skipped, plus one extra tap, singleAll is 5 while singleOf stays
    // 6.
    const planned = (kind: QuickStepKind) =>
      stepRows.filter((step) => step.kind === kind && !step.extra && step.result !== 'skipped');
    const ofKind = { single: planned('tap'), double: planned('double_tap'), cancel: planned('cancel') };
    const extra = stepRows.filter((step) => step.extra);
    // Both tries of each step that was not skipped, extra steps included. A step whose two judged
    // tries both got 'nothing' therefore adds 2 to notReceived.
    const tries = stepRows.flatMap((step) => (step.result === 'skipped' ? [] : [step.first, step.retry]));
    return {
      singleAll: ofKind.single.length,
      singleOk: worked(ofKind.single),
      doubleAll: ofKind.double.length,
      doubleOk: worked(ofKind.double),
      cancelAll: ofKind.cancel.length,
      cancelOk: worked(ofKind.cancel),
      /** No SOS had begun that could be taken back. */
      cancelSkipped: stepRows.filter((step) => step.kind === 'cancel' && step.wasNotTried).length,
      extraAll: extra.length,
      extraOk: worked(extra),
      /** Tries in which no press arrived. */
      notReceived: tries.filter((one) => one?.result && one.got === 'nothing').length,
    };
  },

  canTalk: ({ gestureMap }: QuickTestResult): boolean => !gestureMap || gestureMap.talk !== null,

  canSos: ({ gestureMap }: QuickTestResult): boolean => !gestureMap || gestureMap.sos !== null,

  // The first check that applies decides, so the order is part of the result. A map without a talk
  // gesture outranks failed steps, but failed steps outrank a map without an SOS gesture.
  verdict(result: QuickTestResult): QuickVerdict {
    if (result.end !== 'finished') return 'some_lost';
    if (!QuickTestResult.canTalk(result)) return 'no_talk_gesture';
    const allWorked = QuickTestResult.notWorked(result).length === 0;
    // Without a network, every press is a new beginning.
    const talked = result.singleOf === 0 || (result.talkStarted > 0 && result.talkStopped > 0);
    if (!allWorked || !talked) return 'some_lost';
    if (!QuickTestResult.canSos(result)) return 'no_sos_gesture';
    // Even with every step worked, one countdown that ran out, in practice or for real, turns
    // 'good' into 'some_lost'.
    return result.sosRanOut || result.practiceWouldSend > 0 ? 'some_lost' : 'good';
  },

  // Flags that are false and most values that are null are left out, and fromJson reads their
  // absence as false or null. The gestures go in without their steps, which only toJson adds.
  summaryJson(result: QuickTestResult): JsonObject {
    const { gestureMap } = result;
    const counts = QuickTestResult.counts(result);
    return {
      end: result.end,
      verdict: QuickTestResult.verdict(result),
      ...(result.sosPractice && { sos_practice: true }),
      ...(gestureMap && { gestures: gestureMap.toJson({ withSteps: false }) }),
      single_ok: counts.singleOk,
      single_of: result.singleOf,
      single_all: counts.singleAll,
      talk_started: result.talkStarted,
      talk_stopped: result.talkStopped,
      double_ok: counts.doubleOk,
      double_of: result.doubleOf,
      double_all: counts.doubleAll,
      cancel_ok: counts.cancelOk,
      cancel_of: result.cancelOf,
      cancel_all: counts.cancelAll,
      cancel_skipped: counts.cancelSkipped,
      not_received: counts.notReceived,
      press_to_talk_ms: result.pressToTalkMs,
      ...(result.pressToTalkFrom && { press_to_talk_from: result.pressToTalkFrom }),
      practice_would_send: result.practiceWouldSend,
      ...(result.session !== null && { session: result.session }),
      steps: result.stepRows.length,
      extra_steps: counts.extraAll,
      extra_ok: counts.extraOk,
      safety_cancels: result.safetyCancels,
      ...(result.sosRanOut && { sos_ran_out: true }),
      ...(result.talkMayBeOn && { talk_may_be_on: true }),
      ms: result.ms,
      missed: QuickTestResult.notWorked(result).map(({ step, kind, expected, got, key, retry }) => ({
        step,
        kind,
        expected,
        got,
        key,
        ...(retry && { retry_got: retry.got }),
      })),
    };
  },

  // Only this form can be read back: fromJson asks for step_rows, which the summary alone does not
  // have.
  toJson: (result: QuickTestResult): JsonObject => ({
    ...QuickTestResult.summaryJson(result),
    ...(result.gestureMap && { gesture_map: result.gestureMap.toJson() }),
    step_rows: result.stepRows.map((step) => step.toJson()),
  }),

  // Null only where the value is no object or has no list of step rows. Other fields fall back one
  // by one: a plan size that can't be read becomes 6 single, 2 double or 2 cancel steps, and the
  // remaining counts become 0.
  fromJson(value: unknown): QuickTestResult | null {
    const json = readObject(value);
    if (!json || !Array.isArray(json.step_rows)) return null;
    const from = json.press_to_talk_from;
    return {
      gestureMap: HeadsetGestureMap.fromJson(json.gesture_map),
      singleOf: readWhole(json.single_of) ?? 6,
      doubleOf: readWhole(json.double_of) ?? 2,
      cancelOf: readWhole(json.cancel_of) ?? 2,
      sosPractice: json.sos_practice === true,
      practiceWouldSend: readWhole(json.practice_would_send) ?? 0,
      talkStarted: readWhole(json.talk_started) ?? 0,
      talkStopped: readWhole(json.talk_stopped) ?? 0,
      pressToTalkMs: readWhole(json.press_to_talk_ms),
      pressToTalkFrom: from === 'press_timing' || from === 'press_outcome' ? from : null,
      session: textForm(json.session) || null,
      stepRows: json.step_rows.flatMap((step) => QuickStep.fromJson(step) ?? []),
      end: QuickEnd.fromWire(json.end),
      safetyCancels: readWhole(json.safety_cancels) ?? 0,
      sosRanOut: json.sos_ran_out === true,
      talkMayBeOn: json.talk_may_be_on === true,
      ms: readWhole(json.ms) ?? 0,
    };
  },
};
