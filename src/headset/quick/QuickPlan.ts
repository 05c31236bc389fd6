import type { HeadsetGestureMap } from './records/HeadsetGestureMap.ts';
import type { QuickStepKind } from './records/QuickStep.ts';

type WhatNext =
  | { readonly kind: QuickStepKind; readonly extra: boolean }
  | 'nothing_to_cancel'
  | 'take_back_the_sos'
  | 'finish';

const taps: readonly QuickStepKind[] = ['tap', 'tap', 'tap', 'tap', 'tap', 'tap'];
const everything: readonly QuickStepKind[] = [...taps, 'double_tap', 'cancel', 'double_tap', 'cancel'];
const mostExtras = 4;

/** What a quick test asks for, and what it asks for besides where an SOS or a talk was left running. */
export class QuickPlan {
  private readonly kinds: readonly QuickStepKind[];
  private taken = 0;
  private extras = 0;

  /** Only what the headset can do. Before that is known, everything. */
  constructor(map: HeadsetGestureMap | null) {
    if (!map) this.kinds = everything;
    else if (!map.talk) this.kinds = [];
    else this.kinds = map.sos ? everything : taps;
  }

  get left(): number {
    return this.kinds.length - this.taken;
  }

  count(kind: QuickStepKind): number {
    return this.kinds.filter((one) => one === kind).length;
  }

  next(sosCounts: boolean, talkMayBeOn: boolean): WhatNext {
    const kind = this.kinds[this.taken];
    if (sosCounts && kind !== 'cancel') return this.extra('cancel') ?? 'take_back_the_sos';
    if (!kind) return (talkMayBeOn && this.extra('tap')) || 'finish';
    this.taken += 1;
    return kind === 'cancel' && !sosCounts ? 'nothing_to_cancel' : { kind, extra: false };
  }

  private extra(kind: QuickStepKind): WhatNext | null {
    if (this.extras === mostExtras) return null;
    this.extras += 1;
    return { kind, extra: true };
  }
}
