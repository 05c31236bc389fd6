import type { RouterRtpCodecCapability, Worker } from 'mediasoup/types';
import type { Hardships } from './Hardships.ts';
import { VoiceRouter } from './VoiceRouter.ts';

/** Browsers only send along what repairs a lost packet when the router asks for it. */
const opus: RouterRtpCodecCapability = {
  kind: 'audio',
  mimeType: 'audio/opus',
  clockRate: 48_000,
  channels: 2,
  parameters: { useinbandfec: 1 },
};

const vp8: RouterRtpCodecCapability = { kind: 'video', mimeType: 'video/VP8', clockRate: 90_000 };

/** The program that carries the sound. It starts with the first room, and again if it should ever fall over. */
export class VoiceWorker {
  private worker: Promise<Worker> | undefined;

  async createRouter({ picturesAreTaken }: Hardships): Promise<VoiceRouter> {
    this.worker ??= this.start();
    const worker = await this.worker;
    const router = await worker.createRouter({
      mediaCodecs: picturesAreTaken ? [opus, vp8] : [opus],
    });
    return new VoiceRouter(router);
  }

  /** Waits until the program has really ended. */
  async close(): Promise<void> {
    const worker = await this.worker?.catch(() => undefined);
    this.worker = undefined;
    if (!worker || worker.subprocessClosed) return;
    await new Promise<void>((ended) => {
      worker.on('subprocessclose', ended);
      worker.close();
    });
  }

  private async start(): Promise<Worker> {
    try {
      const { voiceWorkerPath } = await import('../../tools/voiceWorker.ts');
      // mediasoup looks for its program here, once, the moment it is imported.
      process.env.MEDIASOUP_WORKER_BIN = await voiceWorkerPath();
      const { createWorker } = await import('mediasoup');
      const worker = await createWorker({ logLevel: 'warn' });
      worker.on('died', () => {
        this.worker = undefined;
      });
      return worker;
    } catch (error) {
      this.worker = undefined;
      throw error;
    }
  }
}
