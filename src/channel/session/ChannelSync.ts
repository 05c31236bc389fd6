import { ago } from '../../host/ago.ts';
import { readObject } from '../../host/readers.ts';
import { pause } from '../../network/pause.ts';
import { RoomProducer } from '../records/RoomProducer.ts';
import { StayPart } from './StayPart.ts';

export type SyncReason =
  'joined' | 'periodic' | 'resumed' | 'no_stream' | 'speaker_restored' | 'voice_not_arriving';

const seconds = 1000;
const apart = 3 * seconds;

/** Asks the service how the channel really stands, since events get lost on the way. */
export class ChannelSync extends StayPart {
  /** Whether the service has answered that this person is there. */
  private last = Promise.resolve(false);
  /** The media generation that the open question is about. On a dead line it may stay open past a break. */
  private askedAbout: number | null = null;
  private lastAt = -Infinity;
  private timer: ReturnType<typeof setInterval> | undefined;

  async syncChannelState(reason: SyncReason = 'periodic'): Promise<void> {
    const { mediaGeneration } = this.state;
    if (this.askedAbout !== mediaGeneration && ago(this.lastAt) >= apart) {
      this.lastAt = Date.now();
      this.askedAbout = mediaGeneration;
      this.last = this.sync(reason).finally(() => {
        if (this.askedAbout === mediaGeneration) this.askedAbout = null;
      });
    }
    await this.last;
  }

  /** Whether it has all that was sent to it so far: it takes everything in its order, so any later answer proves that. */
  async hasAll(): Promise<boolean> {
    const { mediaGeneration } = this.state;
    const before = this.last;
    await before;
    while (this.last === before) {
      await pause(Math.max(0, apart - ago(this.lastAt)));
      void this.syncChannelState();
    }
    return (await this.last) && mediaGeneration === this.state.mediaGeneration;
  }

  /** Every twenty seconds, until the channel is left. */
  startChannelSync(): void {
    this.timer ??= setInterval(() => {
      if (this.state.currentRoom) void this.syncChannelState();
      else this.stopChannelSync();
    }, 20 * seconds);
  }

  stopChannelSync(): void {
    clearInterval(this.timer);
    this.timer = undefined;
  }

  private async sync(reason: SyncReason): Promise<boolean> {
    const { line, state, session } = this;
    if (!state.currentRoom || !line.isConnected) return false;
    const { mediaGeneration, wantedRoom: room } = state;
    const answer = readObject(
      await session.requests.socketRequestResponseWithTimeout('ptt-sync-state', { room, reason }),
    );
    // Otherwise what it says is about a channel that was left meanwhile.
    if (answer && mediaGeneration === state.mediaGeneration) this.apply(answer);
    return answer?.ok === true;
  }

  private apply(answer: Readonly<Record<string, unknown>>): void {
    const { stay } = this;
    if (answer.ok === true && Array.isArray(answer.producers)) {
      this.applyProducers(answer.producers);
      stay.floorEvents.applyFloorHolderFromState(answer.floor_holder);
      stay.whispers.applyWhisperFromState(answer);
    } else if (answer.ok !== true && answer.rejoin_required === true) {
      stay.rebuilding.rejoinAfterMediaLoss();
    }
  }

  private applyProducers(payload: readonly unknown[]): void {
    const { state, stay } = this;
    const voices = payload.flatMap((one) => {
      const voice = RoomProducer.fromJson(one);
      const producerId = voice?.producerId?.trim();
      return voice && producerId ? [{ ...voice, producerId }] : [];
    });
    const ids = voices.map(({ producerId }) => producerId);
    const { toConsume, toDrop } = planChannelSubscriptions(state.consumers.keys(), ids);
    for (const producerId of toDrop) stay.speakers.drop(producerId);
    // Those known before have names as well.
    const known = new Map([...voices, ...state.roomProducers].map((voice) => [voice.producerId, voice]));
    state.roomProducers = [...new Set(ids)].flatMap((producerId) => known.get(producerId) ?? []);
    for (const producerId of toConsume) stay.speakers.consume(producerId);
  }
}

const idsIn = (ids: Iterable<string>) => new Set([...ids].map((id) => id.trim()).filter((id) => id !== ''));

/** Which voices are missing here, and which are heard although they have ended. */
export function planChannelSubscriptions(heard: Iterable<string>, there: Iterable<string>) {
  const [here, service] = [idsIn(heard), idsIn(there)];
  return {
    toConsume: [...service].filter((id) => !here.has(id)),
    toDrop: [...here].filter((id) => !service.has(id)),
  };
}
