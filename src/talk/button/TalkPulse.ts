/**
 * Moves the talk button while somebody talks. It is made up, not measured: the microphone belongs to the voice engine,
 * and the button only has to look alive.
 */
export class TalkPulse {
  static readonly tickMs = 50;
  static readonly highest = 60;

  private readonly levels = new Float64Array(64);
  private next = 0;
  private phase = 0;
  private smoothed = 0;

  /** The ring is whole from its first frame: most talks are over before it would have filled. */
  constructor() {
    for (const _level of this.levels) this.tick();
  }

  /** From 0 to 60. */
  get level(): number {
    return this.smoothed * TalkPulse.highest;
  }

  /** Rises fast and falls slowly, like a voice on a meter. */
  tick(): void {
    this.phase += 0.3;
    const [slow, fast] = [(Math.sin(this.phase) + 1) / 2, (Math.sin(2.3 * this.phase) + 1) / 2];
    const loudness = slow * 30 + 14 + fast * 8;
    const target = Math.min(Math.max((loudness - 18) / 44, 0), 1);
    this.smoothed =
      this.smoothed < target ? this.smoothed * 0.35 + target * 0.65 : this.smoothed * 0.78 + target * 0.22;
    this.levels[this.next] = this.smoothed;
    this.next = (this.next + 1) % this.levels.length;
  }

  /** The level of a point on the ring, from 0 to 1; the oldest comes first. */
  at(point: number): number {
    return this.levels[(point + this.next) % this.levels.length] ?? 0;
  }
}
