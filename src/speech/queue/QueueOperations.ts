import type { SpeechItem, SpeechOutcome, SpeechVerdict } from '../SpeechItem.ts';
import type { Cli009VoicesVolumeDucker } from './Cli009VoicesVolumeDucker.ts';

/** All that the queue knows of settings, accounts and the engine. */
export interface QueueOperations {
  /** Ends when the text has been said once, and fails when it could not be said. */
  sayOne(item: SpeechItem): Promise<void>;
  /** Silences speech at once. */
  stop(): Promise<void>;
  saidIt(item: SpeechItem): Promise<void>;
  /** It has run out of time, or of tries. */
  gaveUpOn(item: SpeechItem, outcome: SpeechOutcome): Promise<void>;
  stillWanted(item: SpeechItem): SpeechVerdict;
  justBeforeSaying(item: SpeechItem): SpeechVerdict | Promise<SpeechVerdict>;
  shouldDuck(): boolean;
  beforeASound(): Promise<void>;
  readonly ducker: Cli009VoicesVolumeDucker;
}
