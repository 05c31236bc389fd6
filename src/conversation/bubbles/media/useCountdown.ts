import { useEffect, useEffectEvent, useMemo, useState } from 'react';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';

const aDay = 86_400;

type Timing = Pick<ChatMessage, 'photoExpiresAt' | 'photoTtlSeconds'>;

/**
 * The whole seconds that a picture has left; null for one without a time. Until the server names the moment, they are
 * counted from the first drawing.
 */
export function useCountdown(
  { photoExpiresAt, photoTtlSeconds }: Timing,
  onTimeUp: () => void,
): number | null {
  const given = photoExpiresAt?.getTime();
  const deadline = useMemo(
    () => given ?? (photoTtlSeconds > 0 ? Date.now() + photoTtlSeconds * 1000 : null),
    [given, photoTtlSeconds],
  );
  const [, setTick] = useState(0);
  const timeIsUp = useEffectEvent(onTimeUp);

  useEffect(() => {
    if (deadline === null) return;
    let timer: ReturnType<typeof setTimeout>;
    function tick() {
      const left = (deadline ?? 0) - Date.now();
      setTick(left);
      if (left > 0) timer = setTimeout(tick, left % 1000 || 1000);
      else timeIsUp();
    }
    tick();
    return () => clearTimeout(timer);
  }, [deadline]);

  return deadline === null ? null : Math.min(aDay, Math.max(0, Math.ceil((deadline - Date.now()) / 1000)));
}
