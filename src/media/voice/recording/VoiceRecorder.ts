import { Subject } from 'rxjs';
import { PlatformPermissions } from '../../../account/permissions/PlatformPermissions.ts';
import { browserPermission } from '../../../host/browserPermission.ts';
import { OnTheAir } from '../../../voice/OnTheAir.ts';
import { inTheMediaWorker } from '../../worker/inTheMediaWorker.ts';
import { VoicePlayback } from '../playing/VoicePlayback.ts';

declare class MediaStreamTrackProcessor {
  constructor(source: { track: MediaStreamTrack; maxBufferSize: number });
  readonly readable: ReadableStream<AudioData>;
}

const asItSounds = {
  channelCount: 1,
  autoGainControl: false,
  echoCancellation: false,
  noiseSuppression: false,
};
/** In pieces of about 10 ms: what is said while the worker is busy with something else waits for it. */
const piecesThatMayWait = 3000;

let recorders = 0;

interface Take {
  readonly name: string;
  /** Drops the take, whatever it is doing. */
  readonly dropping: AbortController;
  microphone?: MediaStreamTrack;
  sound?: Promise<Blob | null>;
}

/** Records the microphone into an .m4a file. Nothing here throws. */
export class VoiceRecorder {
  /** The loudness of each tenth of a second, from 0 to 100. */
  readonly levels = new Subject<number>();
  /** The microphone, or the leave to use it, has gone during a recording. What was said until then can be had. */
  readonly cutOff = new Subject<void>();
  private take: Take | null = null;
  private readonly holder = `recording#${++recorders}`;

  /** May ask the person for the microphone. True once sound is coming in. */
  async start(fileName: string): Promise<boolean> {
    if (this.take) return true;
    const take: Take = { name: fileName, dropping: new AbortController() };
    this.take = take;
    const began = await this.record(take).catch(() => false);
    if (this.take !== take) return false;
    if (!began) this.dispose();
    return began;
  }

  /** Closes the microphone at once. Null when nothing was recorded. */
  async stop(): Promise<File | null> {
    const { take } = this;
    this.take = null;
    take?.microphone?.stop();
    OnTheAir.instance.hold(this.holder, null);
    const sound = await take?.sound;
    take?.dropping.abort();
    return take && sound ? new File([sound], take.name, { type: sound.type }) : null;
  }

  /** Closes the microphone, also one that is still opening, and keeps nothing. */
  dispose(): void {
    this.take?.dropping.abort();
    void this.stop();
  }

  private async record(take: Take): Promise<boolean> {
    if (!(await mayUseTheMicrophone()) || this.take !== take) return false;
    // Nothing is read aloud or played into the recording. The question may have stood for long, and calls ring meanwhile.
    OnTheAir.instance.hold(this.holder, 'microphoneOpen');
    // During a call the microphone was open already, so that alone doesn't pause the player.
    VoicePlayback.instance.pause();
    const [track] = (await navigator.mediaDevices.getUserMedia({ audio: asItSounds })).getAudioTracks();
    if (!track || this.take !== take) {
      track?.stop();
      return false;
    }
    take.microphone = track;
    const { signal } = take.dropping;
    const { readable } = new MediaStreamTrackProcessor({ track, maxBufferSize: piecesThatMayWait });
    const cutOff = () => {
      track.stop();
      if (this.take === take) this.cutOff.next();
    };
    track.addEventListener('ended', cutOff, { signal });
    void whenThePermissionGoes(cutOff, signal);

    return new Promise((resolve) => {
      const onReport = (level: number) => {
        resolve(true);
        if (this.take === take) this.levels.next(level);
      };
      take.sound = inTheMediaWorker('encodeVoice', readable, { signal, onReport, transfer: [readable] });
      void take.sound.then(() => {
        resolve(false);
        cutOff();
      });
    });
  }
}

async function mayUseTheMicrophone(): Promise<boolean> {
  if ((await PlatformPermissions.status('microphone')) === 'granted') return true;
  return (await PlatformPermissions.request('microphone')) === 'granted';
}

/** Not every browser closes a microphone that is open already. */
async function whenThePermissionGoes(act: () => void, signal: AbortSignal): Promise<void> {
  const permission = await browserPermission('microphone');
  permission?.addEventListener('change', () => permission.state !== 'granted' && act(), { signal });
}
