import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { filter, fromEvent, merge } from 'rxjs';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { type SpokenMessage, VoiceHold } from './VoiceHold.ts';

/** A hold that ends, with nothing sent, wherever its release could no longer be heard. */
export function useVoiceHold(send: ((spoken: SpokenMessage) => void) | undefined): VoiceHold {
  // A note that was let go just as the right went is still handed on, and refused in words there.
  const latest = useRef(send);
  useLayoutEffect(() => {
    latest.current = send ?? latest.current;
  });
  const [hold] = useState(() => new VoiceHold((spoken) => latest.current?.(spoken)));
  const mayRecord = useIsInFront() && send !== undefined;

  useEffect(() => {
    if (!mayRecord) return;
    const leaving = merge(
      appLifecycle.pipe(filter((state) => state !== 'resumed')),
      fromEvent(window, 'blur'),
    );
    const watching = leaving.subscribe(() => hold.cancel());
    return () => {
      watching.unsubscribe();
      hold.cancel();
    };
  }, [hold, mayRecord]);
  return hold;
}
