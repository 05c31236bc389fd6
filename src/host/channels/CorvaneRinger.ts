import { hostLink, saidYes } from '../HostLink.ts';

const name = 'com.quenlo.corvane/ringer';

/** The phone's own ringer, which sounds whatever the app is doing. A browser has none and answers false. */
export const CorvaneRinger = {
  /** Rings until it is stopped, a minute at most. Answers whether the phone rings. */
  async ring(tone: string): Promise<boolean> {
    return saidYes(await hostLink.call(name, 'ring', { tone, vibrate: true, holdForSeconds: 60 }));
  },

  /** Plays the tone once. Answers whether the phone did. */
  async chime(tone: string): Promise<boolean> {
    return saidYes(await hostLink.call(name, 'chime', { tone, vibrate: true }));
  },

  async stop(): Promise<void> {
    await hostLink.call(name, 'stop');
  },
};
