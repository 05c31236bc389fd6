const opensAt = 10;
const tellsFrom = 5;
const longestGap = 2000;

/** Opens after ten quick taps. */
export class TheHiddenDoor {
  private count = 0;
  private lastTapAt = Number.NEGATIVE_INFINITY;

  /** How many taps are still needed, and 0 when it opens. The first few give nothing away. */
  tap(now = performance.now()): number | null {
    const count = now - this.lastTapAt > longestGap ? 1 : this.count + 1;
    this.lastTapAt = now;
    this.count = count % opensAt;
    return count < tellsFrom ? null : opensAt - count;
  }
}
