import { useLayoutEffect, useState } from 'react';
import { BehaviorSubject } from 'rxjs';
import { useValue } from '../../ui/useValue.ts';

/** One offer to draw the line of the note that is playing. */
interface VoiceBarSeat {
  readonly priority: number;
}

const taken = new BehaviorSubject<readonly VoiceBarSeat[]>([]);

/** Whether this is the place that draws the line: the highest of those on screen, and of equals the latest. */
export function useVoiceBarSeat(priority: number, isOnScreen = true): boolean {
  const [seat] = useState<VoiceBarSeat>({ priority });
  useLayoutEffect(() => {
    if (!isOnScreen) return;
    taken.next([...taken.value, seat]);
    return () => taken.next(taken.value.filter((other) => other !== seat));
  }, [seat, isOnScreen]);
  const byPriority = useValue(taken).toSorted((one, other) => one.priority - other.priority);
  return byPriority.at(-1) === seat;
}
