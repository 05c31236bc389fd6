import { setTimeout as after } from 'node:timers/promises';
import type { ButtonEdge } from './talkService.ts';

export type HeadsetKind =
  /** Sends each press when it goes down, and again when it is let go. */
  | 'bothEdges'
  /** Sends a tap once, when it is let go, and a hold not at all. */
  | 'onlyTaps'
  /** Every third press never arrives, counted from when a test chose this kind. */
  | 'losesPresses'
  | 'sendsEachTwice'
  /** Double taps and holds mean something to the headset itself, and never arrive. */
  | 'keepsDoubleTaps';

type Gesture = 'tap' | 'tapTwice' | 'hold';

const lasts: Record<Gesture, number> = { tap: 80, tapTwice: 80, hold: 2_000 };
const secondTapAfter = 250;
/** Long enough for the next press to be a gesture of its own. */
const restsFor = 500;

/** A person with a headset. A gesture is over when the app has acted on it, and another may follow. */
export function headset(hear: (edge: ButtonEdge) => Promise<void>) {
  let kind: HeadsetKind = 'bothEdges';
  let presses = 0;

  function edgesOf(gesture: Gesture): ButtonEdge['edge'][] {
    switch (kind) {
      case 'bothEdges':
        return ['DOWN', 'UP'];
      case 'onlyTaps':
        return gesture === 'hold' ? [] : ['UP'];
      case 'losesPresses':
        return presses % 3 === 0 ? [] : ['DOWN', 'UP'];
      case 'sendsEachTwice':
        return ['DOWN', 'DOWN', 'UP', 'UP'];
      case 'keepsDoubleTaps':
        return gesture === 'tap' ? ['DOWN', 'UP'] : [];
    }
  }

  /** The edges keep their distance to `at`, however late a busy machine sends them, and never lie ahead. */
  async function press(gesture: Gesture, at = Date.now()): Promise<void> {
    presses += 1;
    const edges = edgesOf(gesture);
    const downTime = edges.includes('DOWN') ? at : 0;
    const send = (edge: ButtonEdge['edge'], due: number) => {
      const t = Math.min(due, Date.now());
      return Promise.all(edges.filter((one) => one === edge).map(() => hear({ edge, downTime, t })));
    };
    const acted = send('DOWN', at);
    await after(lasts[gesture]);
    await Promise.all([acted, send('UP', at + lasts[gesture]), after(restsFor)]);
  }

  return {
    get kind(): HeadsetKind {
      return kind;
    },
    set kind(chosen: HeadsetKind) {
      kind = chosen;
      presses = 0;
    },

    tap: () => press('tap'),

    async tapTwice(): Promise<void> {
      const at = Date.now();
      const first = press('tapTwice', at);
      await after(secondTapAfter);
      await Promise.all([first, press('tapTwice', at + secondTapAfter)]);
    },

    hold: () => press('hold'),
  };
}
