import { BehaviorSubject } from 'rxjs';
import type { PttReaction } from '../../channel/pttReactions.ts';

/** One reaction on its way up. */
export interface ReactionFlight {
  readonly key: string;
  readonly reaction: PttReaction;
  /** Empty when the sender is unknown. */
  readonly from: string;
  /** Counts from 1, and decides its path. */
  readonly seq: number;
}

const mostAtOnce = 18;

/** The reactions that rise over the talk screen, the oldest first. */
export class FloatingReactionsController {
  readonly flights = new BehaviorSubject<readonly ReactionFlight[]>([]);
  private counter = 0;

  add(reaction: PttReaction, from = ''): void {
    const key = `reaction-${this.counter++}`;
    const flight = { key, reaction, from: from.trim(), seq: this.counter };
    this.flights.next([...this.flights.value, flight].slice(-mostAtOnce));
  }

  remove(key: string): void {
    const others = this.flights.value.filter((flight) => flight.key !== key);
    if (others.length < this.flights.value.length) this.flights.next(others);
  }
}
