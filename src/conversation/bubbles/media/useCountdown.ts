import { useEffect, useEffectEvent, useState } from 'react';
import { ServerClock } from '../../../account/requests/ServerClock.ts';
import { timeUntil } from '../../../host/timeUntil.ts';
import type { ChatMessage } from '../../../messages/ChatMessage.ts';

const aDay = 86_400;

type Timing = Pick<ChatMessage, 'photoExpiresAt' | 'photoTtlSeconds'>;

/**
 * The whole seconds that a picture has left; null for one without a time. They run to the moment that the server names,
 * or else from when the picture was drawn. Before either is known, all of them are left.
 */
export function useCountdown(
  { photoExpiresAt, photoTtlSeconds }: Timing,
  onTimeUp: () => void,
  drawnAt: number | null = null,
): number | null {
  const isTimed = photoExpiresAt !== null || photoTtlSeconds > 0;
  const ownDeadline = isTimed && drawnAt !== null ? drawnAt + photoTtlSeconds * 1000 : null;
  const deadline = photoExpiresAt ? ServerClock.here(photoExpiresAt).getTime() : ownDeadline;
  const [, setTick] = useState(0);
  const timeIsUp = useEffectEvent(onTimeUp);

  useEffect(() => {
    if (deadline === null) return;
    let timer: ReturnType<typeof setTimeout>;
    function tick() {
      const left = timeUntil(deadline ?? 0);
      setTick(left);
      if (left > 0) timer = setTimeout(tick, left % 1000 || 1000);
      else timeIsUp();
    }
    tick();
    return () => clearTimeout(timer);
  }, [deadline]);

  if (!isTimed) return null;
  const left = deadline === null ? photoTtlSeconds : Math.ceil(timeUntil(deadline) / 1000);
  return Math.min(aDay, Math.max(0, left));
}
