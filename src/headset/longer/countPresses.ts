import { PressOutcome } from '../../diagnostics/PressOutcome.ts';
import type { HeadsetTest } from '../runs/HeadsetTest.ts';
import type { PressLine } from '../runs/PressLine.ts';

/** How many of the presses that a test asks for have come. */
export function countPresses({ kind }: HeadsetTest, lines: readonly PressLine[]): number {
  if (kind === 'doubleTaps') return lines.filter(({ word }) => word === PressOutcome.sosRaised).length;
  // A press that the channel refuses has two lines.
  return new Set(lines.map(({ n }) => n)).size;
}
