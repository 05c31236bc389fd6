import { useEffect, useEffectEvent, useState } from 'react';
import { ServerClock } from '../../../account/requests/ServerClock.ts';
import { ago } from '../../../host/ago.ts';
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
  const [, setTick] = useState(0);
  const look = useEffectEvent(() => {
    const left = timeLeft({ photoExpiresAt, photoTtlSeconds }, drawnAt);
    setTick(left);
    if (left <= 0) onTimeUp();
    return left;
  });

  const isRunning = photoExpiresAt !== null || (isTimed && drawnAt !== null);
  useEffect(() => {
    if (!isRunning) return;
    let timer: ReturnType<typeof setTimeout>;
    function tick() {
      const left = look();
      if (left > 0) timer = setTimeout(tick, left % 1000 || 1000);
    }
    tick();
    return () => clearTimeout(timer);
  }, [isRunning]);

  if (!isTimed) return null;
  return Math.min(
    aDay,
    Math.max(0, Math.ceil(timeLeft({ photoExpiresAt, photoTtlSeconds }, drawnAt) / 1000)),
  );
}

/** In milliseconds. */
function timeLeft({ photoExpiresAt, photoTtlSeconds }: Timing, drawnAt: number | null): number {
  if (photoExpiresAt) return timeUntil(ServerClock.here(photoExpiresAt));
  return photoTtlSeconds * 1000 - (drawnAt === null ? 0 : ago(drawnAt));
}
