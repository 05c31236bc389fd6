import { BehaviorSubject } from 'rxjs';

/** Counts how often something has changed or happened. What follows it then reads the thing itself anew. */
export class Counter extends BehaviorSubject<number> {
  constructor(start = 0) {
    super(start);
  }

  countUp(): void {
    this.next(this.value + 1);
  }
}
