import { Subscription } from 'rxjs';
import { LiveDebug } from '../../diagnostics/LiveDebug.ts';
import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import type { JsonObject } from '../../network/contractReaders.ts';
import { HeadsetTest } from './HeadsetTest.ts';
import { PressSummary } from './PressSummary.ts';

const debug = LiveDebug.instance;

/** A test that runs, as the log holds it: from its `start` row to its `summary`. */
export class TestInTheLog {
  readonly test: HeadsetTest;
  /** The number of its first row. */
  readonly from: number;
  /** While it is open, the log keeps every row, and each press names the test. */
  readonly capture: Subscription;

  constructor(test: HeadsetTest) {
    this.test = test;
    debug.beginLocalCapture();
    debug.outcomes.test = test.id;
    this.capture = new Subscription(() => {
      if (debug.outcomes.test === test.id) debug.outcomes.test = null;
      debug.endLocalCapture();
    });
    debug.record('test', 'start', { test: test.id, title: HeadsetTest.title(test), target: test.target });
    this.from = debug.lastSeq + 1;
  }

  /** As far as the log still has them. */
  get rows(): LiveDebugEvent[] {
    return debug.kept.filter(({ seq }) => seq >= this.from);
  }

  /** `judge` gives what the row says of the summary. A page that has gone has no words for a title. */
  sumUp(judge: (summary: PressSummary) => JsonObject, { isPageGone }: { isPageGone: boolean }): PressSummary {
    const { test } = this;
    const summary = PressSummary.of(this.rows);
    debug.record('test', 'summary', {
      test: test.id,
      title: isPageGone ? test.id : HeadsetTest.title(test),
      ...judge(summary),
      ...PressSummary.toJson(summary),
    });
    return summary;
  }
}
