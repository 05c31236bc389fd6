import { Subject } from 'rxjs';
import { hostLink, whatItSaid } from '../HostLink.ts';

const name = 'corvane/voice_service';
/** `docs/host.md` promises hosts that long. */
const handOverTakesAtMost = 20_000;

const reports = new Subject<unknown>();

/** The phone's own player of voice notes. It moves through a queue by itself, and outlives the page. */
export const voiceServiceChannel = {
  /** Its state, whenever that changes. */
  reports() {
    hostLink.handleCalls(name, (method, values) => {
      if (method === 'onVoiceState') reports.next(values);
      return null;
    });
    return reports.asObservable();
  },

  /** `queue` is a JSON text. Answers whether a player took it. */
  async playQueue(queue: string, from: number, speed: number): Promise<boolean> {
    const answer = await hostLink.call(name, 'playQueue', { queue, from, speed }, handOverTakesAtMost);
    return answer.kind === 'answered';
  },

  play: () => hostLink.call(name, 'play', {}),
  pause: () => hostLink.call(name, 'pause', {}),
  stop: () => hostLink.call(name, 'stop', {}),
  seek: (ms: number) => hostLink.call(name, 'seek', { ms: Math.trunc(ms) }),
  setSpeed: (speed: number) => hostLink.call(name, 'setSpeed', { speed }),
  state: () => hostLink.call(name, 'state', {}).then(whatItSaid),
  /** `art` is a `data:` address. */
  artForSender: (senderId: number, art: string) => hostLink.call(name, 'artForSender', { senderId, art }),
};
