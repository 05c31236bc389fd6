/*
 * Checks what the plan hands out, call by call, with an SOS or talk left on.
 */
import { expect, it } from 'vitest';
import { QuickPlan } from './QuickPlan.ts';

it('lets a person cancel and switch off what was left running, but four times in all', () => {
  const plan = new QuickPlan(null);
  const cancel = { kind: 'cancel', extra: true };
  const tap = { kind: 'tap', extra: false };
  expect([plan.next(true, false), plan.next(false, false)]).toEqual([cancel, tap]);
  for (let each = 0; each < 9; each++) plan.next(false, false);
  expect(plan.left).toBe(0);
  expect([plan.next(false, true), plan.next(true, true), plan.next(false, true)]).toEqual([
    { kind: 'tap', extra: true },
    cancel,
    { kind: 'tap', extra: true },
  ]);
  // The first cancel and the three steps above use up the four extras, so now the SOS is taken
  // back and talk is left.
  expect([plan.next(true, true), plan.next(false, true)]).toEqual(['take_back_the_sos', 'finish']);
});
