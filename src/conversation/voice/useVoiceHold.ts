import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { filter, fromEvent, merge } from 'rxjs';
import { appLifecycle } from '../../host/appLifecycle.ts';
import { useIsInFront } from '../../ui/pages/thisPage.ts';
import { type SpokenMessage, VoiceHold } from './VoiceHold.ts';

/**
 * A hold that ends wherever its release could no longer be heard. Where the right to send goes, it counts as let go: what
 * was said until then is handed on, and kept there with the reason.
 */
export function useVoiceHold(send: ((spoken: SpokenMessage) => void) | undefined): VoiceHold {
  const latest = useRef(send);
  useLayoutEffect(() => {
    latest.current = send ?? latest.current;
  });
  const [hold] = useState(() => new VoiceHold((spoken) => latest.current?.(spoken)));
  const maySend = send !== undefined;
  // Before the button goes, which drops it.
  useLayoutEffect(() => {
    if (!maySend) void hold.letGo();
  }, [hold, maySend]);
  const mayRecord = useIsInFront() && maySend;

  useEffect(() => {
    if (!mayRecord) return;
    const leaving = merge(
      appLifecycle.pipe(filter((state) => state !== 'resumed')),
      fromEvent(window, 'blur'),
    );
    const watching = leaving.subscribe(() => hold.leave());
    return () => {
      watching.unsubscribe();
      hold.leave();
    };
  }, [hold, mayRecord]);
  return hold;
}
