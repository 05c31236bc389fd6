import type { Server as HttpsServer } from 'node:https';
import { Server } from 'socket.io';
import type { RefusalCode } from '../Refusal.ts';

/** The voice service's door. Nobody is admitted to a channel yet, so everybody is told which admission is missing. */
export function openSignaling(http: HttpsServer, inService: boolean): Server {
  const service = new Server(http, {
    path: '/rtc/signaling',
    transports: ['websocket'],
    serveClient: false,
  });
  service.use(({ handshake }, next) => {
    if (!inService) return next(refused('service_unavailable'));
    next(refused(handshake.auth.rtc_admission_token ? 'invalid_rtc_admission' : 'missing_rtc_admission'));
  });
  return service;
}

/** The client finds the code in the error's message, and once more in its data. */
function refused(code: RefusalCode): Error {
  return Object.assign(new Error(code), { data: { code } });
}
