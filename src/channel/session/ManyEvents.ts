import { TheAnswerComesFirst } from '../../ui/TheAnswerComesFirst.ts';

/** In one second. People cause fewer. */
const most = 20;

/**
 * A program may send hundreds of events a second. To draw after each would stop the page until the service takes the
 * person off the channel, so that what comes after the first ones is drawn together.
 */
export class ManyEvents {
  private since = Number.NEGATIVE_INFINITY;
  private count = 0;

  anotherCame(): void {
    const now = performance.now();
    if (now - this.since > 1000) [this.since, this.count] = [now, 0];
    this.count += 1;
    if (this.count > most) TheAnswerComesFirst.isAwaited();
  }
}
