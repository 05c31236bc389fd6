import { ago } from '../../host/ago.ts';

/** Also how long a pause has to be for the next whisper to count anew. */
const longest = 60_000;

/** How long whispers have kept the channel from this person. One without an end would leave them deaf to it. */
export class TimeAlone {
  isUp = false;
  private left = longest;
  private beganAt = 0;
  private endedAt = 0;
  private running: ReturnType<typeof setTimeout> | undefined;

  begin(whenUp: () => void): void {
    if (this.running) return;
    if (ago(this.endedAt) > longest) {
      this.isUp = false;
      this.left = longest;
    }
    this.beganAt = Date.now();
    this.running = setTimeout(() => {
      this.isUp = true;
      whenUp();
    }, this.left);
  }

  end(): void {
    if (!this.running) return;
    clearTimeout(this.running);
    this.running = undefined;
    this.endedAt = Date.now();
    this.left = Math.max(0, this.left - ago(this.beganAt));
  }
}
