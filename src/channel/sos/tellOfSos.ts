import { PositionFix } from '../../host/PositionFix.ts';
import type { VoiceSession } from '../session/VoiceSession.ts';
import type { SosRequest } from './UnfinishedSos.ts';

/**
 * Tells the service that this person's call for help is on, or over. Gives its answer, and `take` gets also one that comes
 * too late for that.
 */
export function tellOfSos(
  { line, requests, sosPlace }: VoiceSession,
  action: 'start' | 'end',
  { room, requestId }: SosRequest,
  { interrupts = action === 'start', take }: { interrupts?: boolean; take?: (answer: unknown) => void } = {},
): Promise<unknown> {
  const { displayName: name, socketId, lastPosition: fix } = line;
  // Help would set out for an old one, and where nothing else may be told, no newer one follows.
  const isThere = action === 'start' && fix !== null && PositionFix.isRecent(fix);
  const payload = {
    room,
    name,
    socket_id: socketId,
    request_id: requestId,
    priority: 'emergency',
    interrupt_floor: interrupts,
    action,
    ...(isThere && { location: { latitude: fix.latitude, longitude: fix.longitude } }),
  };
  const answer = requests.socketRequestResponseWithTimeout(`ptt-${action}-sos`, payload, take);
  // Where a call brings no place, some services tell the one that it began with.
  if (action === 'start' && !isThere) sosPlace.tellAgain();
  return answer;
}
