/*
 * Checks when a change of measures leads to a new request to the host. Both tests pass in their
 * own `allow` and a measure that they swap between calls to `decide`, so no real screen or host is
 * involved. The first follows the kinds, the second what a late refusal does.
 */
import { describe, expect, it, vi } from 'vitest';
import { ScreenMeasure } from './ScreenMeasure.ts';
import { TheScreenTurns } from './TheScreenTurns.ts';

describe('TheScreenTurns', () => {
  function screenOf(width: number, height: number): ScreenMeasure {
    // A window of 0 by 0 measures as null, so the display alone decides the kind.
    return ScreenMeasure.now({ screen: { width, height }, innerWidth: 0, innerHeight: 0 });
  }

  it('keeps a phone upright, lets a tablet turn, and asks only when the kind changes', () => {
    let measure = screenOf(0, 0);
    const allow = vi.fn(async () => true);
    const turns = new TheScreenTurns(allow, () => measure);
    const told = vi.fn();
    turns.reporter = told;

    // No side is known yet, so the kind is unknown and nothing is asked or reported.
    turns.decide('start');
    measure = screenOf(640.4, 400.4);
    turns.decide('first_frame');
    turns.decide('metrics');
    // The shortest side is now 640, at least 600: a tablet, for which the empty list sets no
    // limits.
    measure = screenOf(1024, 640);
    turns.decide('metrics');

    expect(allow.mock.calls).toEqual([[['portraitUp', 'portraitDown']], [[]]]);
    expect(told.mock.calls[0]).toEqual([
      {
        why: 'first_frame',
        kind: 'phone',
        asked: 'upright',
        display_shortest_dp: 400,
        window_shortest_dp: null,
        displays: 1,
      },
    ]);
  });

  it('asks again after a refusal, but not when it has decided otherwise since', async () => {
    let measure = screenOf(400, 640);
    const answers: ((taken: boolean) => void)[] = [];
    const allow = vi.fn(() => new Promise<boolean>((resolve) => answers.push(resolve)));
    const turns = new TheScreenTurns(allow, () => measure);

    turns.decide('start');
    answers[0]?.(false);
    // `ask` goes on only in a microtask after the answer, and must forget the kind before the next
    // `decide`.
    await Promise.resolve();
    turns.decide('metrics');
    expect(allow).toHaveBeenCalledTimes(2);

    measure = screenOf(800, 1280);
    turns.decide('metrics');
    // This refuses the second request while the third is the newest, so the tablet stays decided
    // and the last `decide` asks nothing.
    answers[1]?.(false);
    await Promise.resolve();
    turns.decide('metrics');
    expect(allow).toHaveBeenCalledTimes(3);
  });
});
