import type { AirKind } from '../../voice/AirKind.ts';
import { type SpeechItem, urgencyOf } from '../SpeechItem.ts';

const isUrgent = ({ level }: SpeechItem) => urgencyOf(level) >= urgencyOf('critical');

/** The most urgent first, and among equals the one that came first. */
export function byTurn(one: SpeechItem, other: SpeechItem): number {
  return urgencyOf(other.level) - urgencyOf(one.level) || one.order - other.order;
}

/** So many of one colleague's are said in a row while somebody else's wait. */
const mostInARow = 3;

/** Whose were said last, the latest last. Whoever writes without end keeps nobody else from being heard. */
export class HeardInARow {
  private from = '';
  private times = 0;

  said({ from }: SpeechItem): void {
    this.times = from === this.from ? this.times + 1 : 1;
    this.from = from;
  }

  hasHadItsTurn({ from }: SpeechItem): boolean {
    return from !== '' && from === this.from && this.times >= mostInARow;
  }
}

/** Whether `item` cuts off what is being said. */
export function outranks(item: SpeechItem, current: SpeechItem): boolean {
  if (isUrgent(item)) return urgencyOf(item.level) > urgencyOf(current.level);
  return item.kind === 'byHand' && current.kind !== 'byHand' && !isUrgent(current);
}

export function airAllows(item: SpeechItem, held: ReadonlySet<AirKind>): boolean {
  if (item.isOverTheMicrophone) return true;
  if (held.has('microphoneOpen')) return false;
  if (held.has('sos')) return item.level === 'sos';
  return !held.has('voiceArriving') || isUrgent(item);
}

/** Whether the channel's voices are lowered for it. A call for help is never made quieter. */
export function lowersTheVoices(item: SpeechItem, isChosen: boolean): boolean {
  return item.level !== 'sos' && (isUrgent(item) || isChosen);
}
