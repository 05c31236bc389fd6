import { skip } from 'rxjs';
import { appLifecycle } from './appLifecycle.ts';
import { screenOrientationChannel } from './channels/screenOrientationChannel.ts';
import { isTabletSide, ScreenMeasure } from './ScreenMeasure.ts';

export type ScreenKind = 'phone' | 'tablet' | 'unknown';

/** Lets a tablet turn every way and keeps a phone upright, also when a folding phone becomes the other. */
export class TheScreenTurns {
  static readonly instance = new TheScreenTurns();

  /** Told of every decision, for the diagnostics. */
  reporter: ((decision: Record<string, string | number | null>) => void) | undefined;
  private readonly allow: typeof screenOrientationChannel.allow;
  private readonly measure: () => ScreenMeasure;
  private kind: ScreenKind | undefined;
  private generation = 0;
  private observing = false;

  constructor(allow = screenOrientationChannel.allow, measure = () => ScreenMeasure.now()) {
    this.allow = allow;
    this.measure = measure;
  }

  start(): void {
    if (!this.observing) {
      this.observing = true;
      globalThis.window?.addEventListener('resize', () => this.decide('metrics'));
      appLifecycle.pipe(skip(1)).subscribe((state) => {
        if (state === 'detached') this.kind = undefined;
        if (state === 'resumed') this.decide('resumed');
      });
    }
    this.decide('start');
  }

  decide(why: string): void {
    const measure = this.measure();
    const kind = kindOf(measure);
    if (kind === 'unknown' || kind === this.kind) return;
    this.kind = kind;
    void this.ask(kind, ++this.generation);
    try {
      this.reporter?.({ why, kind, asked: kind === 'tablet' ? 'any' : 'upright', ...measure.toJson() });
    } catch {
      // The screen turns whether or not it can be written down.
    }
  }

  /** A refusal is forgotten, so that the next event asks again, unless something newer was decided meanwhile. */
  private async ask(kind: ScreenKind, generation: number): Promise<void> {
    const taken = await this.allow(kind === 'tablet' ? [] : ['portraitUp', 'portraitDown']);
    if (!taken && generation === this.generation) this.kind = undefined;
  }
}

function kindOf(measure: ScreenMeasure): ScreenKind {
  const side = measure.displayShortestDp ?? measure.windowShortestDp;
  if (side === null) return 'unknown';
  return isTabletSide(side) ? 'tablet' : 'phone';
}
