/*
 * Says one item through the engine and tells how the try ended. The words run inside the volume
 * ducker where the item calls for it, while a cut-off may come from outside at any moment and ends
 * whichever wait is open. Finished repetitions are counted on the item itself, so a later try goes
 * on from there.
 */
import { firstValueFrom, from, type Observable, ReplaySubject, takeUntil, timeout, timer } from 'rxjs';
import type { SpeechItem } from '../SpeechItem.ts';
import type { QueueOperations } from './QueueOperations.ts';
import { lowersTheVoices } from './turns.ts';

/** An engine that never reports the end must not hold up all the rest. */
const timeLimitFor = ({ text }: SpeechItem) => Math.min(Math.floor(text.length / 4) + 30, 300) * 1000;

/** One try at saying the repetitions of an item that are left. */
export class Attempt {
  readonly item: SpeechItem;
  isPreparingSound = false;
  private readonly operations: QueueOperations;
  /**
   * It replays the stop to a wait that begins later, so a cut-off between two waits is not lost.
   */
  private readonly stopSignal = new ReplaySubject<void>(1);
  private stopping: Promise<void> | null = null;

  constructor(item: SpeechItem, operations: QueueOperations) {
    this.item = item;
    this.operations = operations;
  }

  /** Ends only when all is quiet again. */
  async run(): Promise<'finished' | 'cutOff' | 'failed'> {
    const { item, operations } = this;
    try {
      const say = () => this.sayTheWords();
      await (lowersTheVoices(item, operations.shouldDuck()) ? operations.ducker.runWhileDucked(say) : say());
    } catch (error) {
      console.debug(`corvane.speech could not say ${item.key}: ${error}`);
      if (!this.stopping) {
        await this.cutOff();
        return 'failed';
      }
    } finally {
      await this.stopping;
    }
    return item.done < item.repeats ? 'cutOff' : 'finished';
  }

  cutOff(): Promise<void> {
    this.stopSignal.next();
    this.stopping ??= this.operations.stop().catch(() => {});
    return this.stopping;
  }

  private async sayTheWords(): Promise<void> {
    const { item, operations } = this;
    this.isPreparingSound = true;
    await operations.beforeASound().catch(() => {});
    this.isPreparingSound = false;

    while (item.done < item.repeats && !this.stopping) {
      // A text of 400 characters gets 400 / 4 + 30 = 130 seconds. Running over throws, and `run`
      // then stops the engine and answers `failed`.
      await this.untilCutOff(from(operations.sayOne(item)).pipe(timeout(timeLimitFor(item))));
      // A repetition that was cut off is not counted, so the next try says it again in full.
      if (this.stopping) return;
      item.done++;
      if (item.done < item.repeats && item.gap >= 1) await this.untilCutOff(timer(item.gap * 1000));
    }
  }

  private untilCutOff(work: Observable<unknown>): Promise<unknown> {
    return firstValueFrom(work.pipe(takeUntil(this.stopSignal)), { defaultValue: undefined });
  }
}
