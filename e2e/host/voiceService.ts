import { readJson, readList, readObject } from '../../src/host/readers.ts';
import type { HostWire, Values } from './HostWire.ts';

const channel = 'corvane/voice_service';
const stopped = { queue: [] as Values[], index: -1, positionMs: 0, playing: false, loading: false, speed: 1 };

/** The phone's player of voice notes. It makes no sound, and its time passes only when a test says so. */
export function voiceService(wire: HostWire) {
  const report = () => ({ ...player.state, durationMs: player.state.queue[player.state.index]?.durationMs });

  function change(how: Partial<typeof stopped>): void {
    player.state = { ...player.state, ...how };
    void wire.callTheApp(channel, 'onVoiceState', report());
  }

  const player = {
    state: stopped,
    /** The picture that it has for each sender. */
    art: new Map<unknown, unknown>(),

    /** The note is over: the next one begins, or the player stops. */
    finishTheNote(): void {
      const index = player.state.index + 1;
      change(index < player.state.queue.length ? { index, positionMs: 0 } : stopped);
    },
  };

  wire.answer(channel, {
    playQueue: ({ queue, from, speed }) =>
      change({
        queue: readList(readJson(queue)).map((track) => readObject(track) ?? {}),
        index: Number(from),
        speed: Number(speed),
        positionMs: 0,
        playing: true,
      }),
    play: () => change({ playing: player.state.index >= 0 }),
    pause: () => change({ playing: false }),
    stop: () => change(stopped),
    seek: ({ ms }) => change({ positionMs: Number(ms) }),
    setSpeed: ({ speed }) => change({ speed: Number(speed) }),
    state: report,
    artForSender: ({ senderId, art }) => void player.art.set(senderId, art),
  });
  return player;
}
