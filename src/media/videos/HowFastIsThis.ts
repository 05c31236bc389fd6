const fewestBytes = 262_144;
const shortestMs = 400;

/** How fast videos have come lately. */
export class HowFastIsThis {
  static readonly instance = new HowFastIsThis();

  bytesPerSecond: number | null = null;

  sample(bytes: number, elapsedMs: number): void {
    // A short download measures the way to the server, not how much it carries.
    if (bytes < fewestBytes || elapsedMs < shortestMs) return;
    const speed = Math.round((bytes * 1000) / Math.trunc(elapsedMs));
    const before = this.bytesPerSecond;
    this.bytesPerSecond = before === null ? speed : Math.trunc((3 * before + speed) / 4);
  }

  forget(): void {
    this.bytesPerSecond = null;
  }
}
