import { filter, map, pairwise, Subject } from 'rxjs';
import { CustomerAuthRemoteDataSource } from '../../account/session/CustomerAuthRemoteDataSource.ts';
import type { SocketService } from '../../channel/SocketService.ts';
import { quietly } from '../../network/quietly.ts';
import { getIt } from '../../services.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import { AudioRouteController } from '../../voice/AudioRouteController.ts';
import { CallLinkWatch } from './CallLinkWatch.ts';
import { callIsMuted } from './callIsMuted.ts';
import { newCallClient } from './newCallClient.ts';

/** From the request for an admission until `stop`. */
interface Build {
  readonly room: string;
  /** True once it is connected. */
  readonly done: Promise<boolean>;
}

/** A call's voice, over a connection of its own. */
export class CallVoiceSession {
  static readonly instance = new CallVoiceSession();

  private readonly watch = new CallLinkWatch();
  readonly link = this.watch.link;
  readonly linkReading = this.watch.reading;
  readonly voiceWay = this.watch.voiceWay;
  readonly theirVoiceIsHere = this.watch.theirVoiceIsHere;
  /** Mostly, they have hung up. */
  readonly somebodyLeft = new Subject<unknown>();
  /** Null until the admission for it is granted. */
  room: string | null = null;

  private client: SocketService | null = null;
  private build: Build | null = null;
  /** Goes up with every stop. What began before it goes no further. */
  private generation = 0;
  private hasAskedToJoin = false;
  /** How much of the phone's sound this call has. It outlasts a rebuild, also one that fails. */
  private audio: 'none' | 'ringback' | 'call' = 'none';

  private constructor() {
    callIsMuted.subscribe(() => this.setTheMicrophone());
  }

  get voiceHasGivenUp(): boolean {
    return this.link.value.state === 'failed';
  }

  get isCarrying(): boolean {
    return this.room !== null && this.link.value.state === 'connected';
  }

  /** While it rings: connects, so that answering is quick. Nobody hears anything yet. */
  prepare(room: string): Promise<boolean> {
    if (!room.trim()) return Promise.resolve(false);
    if (this.build?.room === room) return this.build.done;
    this.close();
    this.build = { room, done: this.connect(room) };
    return this.build.done;
  }

  /** Joins the room, takes the phone's sound and opens the microphone. False when it failed, or was stopped. */
  async start(room: string): Promise<boolean> {
    const prepared = this.prepare(room);
    const { generation } = this;
    if (!(await prepared) || generation !== this.generation) return false;
    await this.join(room);
    return generation === this.generation;
  }

  /** A caller's phone sounds as in a call while it rings on the other side. `stop` gives that back too. */
  async takeTheAudioForRingback(): Promise<void> {
    if (this.audio !== 'none') return;
    this.audio = 'ringback';
    await quietly(() => AudioRouteController.instance.beginVoiceCommunication());
  }

  /** Everything anew, while the phone's sound stays as it is. */
  rebuild(room: string): Promise<boolean> {
    if (room.trim()) this.close();
    return this.start(room);
  }

  /** The microphone is closed at once; the promise is for the phone's sound. */
  async stop(): Promise<void> {
    this.close();
    const { audio } = this;
    this.audio = 'none';
    // A channel that was joined while it rang has taken the sound over.
    if (audio === 'none' || (audio === 'ringback' && AudioPlayerHelper.isInVoiceSession)) return;
    AudioPlayerHelper.setInVoiceSession(false);
    await quietly(() => AudioRouteController.instance.endVoiceCommunication());
  }

  private async connect(room: string): Promise<boolean> {
    const { generation } = this;
    const isWanted = () => generation === this.generation;
    const isConnected = await this.openClient(room, isWanted).catch(() => false);
    if (!isWanted()) return false;
    if (!isConnected) this.close();
    return isConnected;
  }

  private async openClient(room: string, isWanted: () => boolean): Promise<boolean> {
    const admission = await getIt.get(CustomerAuthRemoteDataSource).requestRtcAdmission(room);
    const token = admission.admissionToken?.trim();
    if (admission.decision !== 'granted' || !token || !isWanted()) return false;
    const client = newCallClient();
    // biome-ignore lint/correctness/useHookAtTopLevel: no hook of React's
    client.useCallAdmission(token, admission.signalingUrl ?? '');
    this.client = client;
    this.room = room;
    this.watch.watch(client);
    // After each break as well: the microphone comes back as it was.
    client.joinedRoom.subscribe(() => this.setTheMicrophone());
    const howMany = client.participantsUpdates.pipe(map(({ length }) => length));
    const getFewer = howMany.pipe(
      pairwise(),
      filter(([before, now]) => now < before),
    );
    getFewer.subscribe((fewer) => this.somebodyLeft.next(fewer));
    client.prepareTheSound();
    await client.connect();
    return true;
  }

  private async join(room: string): Promise<void> {
    const { client } = this;
    if (!client || this.hasAskedToJoin) return;
    this.hasAskedToJoin = true;
    void quietly(() => client.joinRoom(room, client.displayName));
    if (this.audio === 'call') return;
    this.audio = 'call';
    AudioPlayerHelper.setInVoiceSession(true);
    await quietly(() => AudioRouteController.instance.resetToCallDefault());
  }

  private setTheMicrophone(): void {
    if (callIsMuted.value) this.client?.stopRecord();
    else if (this.isCarrying) {
      this.client?.startRecord();
      void AudioRouteController.instance.reapply();
    }
  }

  private close(): void {
    const { client } = this;
    this.generation += 1;
    this.client = null;
    this.room = null;
    this.build = null;
    this.hasAskedToJoin = false;
    this.watch.stop();
    // It keeps the call's admission: without one, work still under way would take it for the talk channel.
    void quietly(() => client?.dispose());
  }
}
