import { hostLink, saidYes, whatItSaid } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';
import { readBool, readInt, readList, readObject, readText } from '../readers.ts';

/** Where a phone's sound can go, each by the word that the phone uses. */
export const audioRoutes = ['earpiece', 'speaker', 'bluetooth', 'wired'] as const;

export type AudioRoute = (typeof audioRoutes)[number];

/** A headset or a loudspeaker that is connected to the phone. */
export interface PhoneAccessory {
  readonly route: 'bluetooth' | 'wired';
  readonly label: string;
  readonly id: string;
  /** Some can only play music. */
  readonly forCalls: boolean;
  readonly address: string;
}

const name = 'corvane/audio_mode';

/** The phone's audio mode. A browser has none: the calls do nothing there, and no question has an answer. */
export const audioModeChannel = {
  /** Whether the app decides where the sound goes. */
  isThere: inAndroidHost,

  async reset(): Promise<void> {
    await hostLink.call(name, 'reset');
  },

  /** Other apps are quiet from now on. */
  async soundComesFirst(): Promise<void> {
    await hostLink.call(name, 'soundComesFirst', { reason: 'voices' });
  },

  async soundGivesWay(): Promise<void> {
    await hostLink.call(name, 'soundGivesWay', { reason: 'voices' });
  },

  /** As in a phone call: the voices go there and back, over a headset's own microphone too. */
  async beginVoiceCommunication(channel: boolean): Promise<void> {
    await hostLink.call(name, 'beginVoiceCommunication', { channel });
  },

  async endVoiceCommunication(): Promise<void> {
    await hostLink.call(name, 'endVoiceCommunication');
  },

  /** The voices come like music, and the phone itself listens. */
  async listenOverMedia(): Promise<void> {
    await hostLink.call(name, 'listenOverMedia', { channel: true });
  },

  async keepTheMediaLink(why: 'device_changed' | 'watchdog'): Promise<void> {
    await hostLink.call(name, 'keepTheMediaLink', { why });
  },

  async setVoiceOutputMuted(muted: boolean): Promise<void> {
    await hostLink.call(name, 'setVoiceOutputMuted', { muted });
  },

  /** Whether the phone took it. */
  async setAudioRoute(route: AudioRoute, deviceId: string): Promise<boolean> {
    return saidYes(await hostLink.call(name, 'setAudioRoute', { route, deviceId }));
  },

  /** Null when the phone doesn't know. */
  async currentAudioRoute(): Promise<AudioRoute | null> {
    const word = readText(whatItSaid(await hostLink.call(name, 'currentAudioRoute')))?.trim();
    return audioRoutes.find((route) => route === word) ?? null;
  },

  /** Null where the phone has not told: that is no empty list. */
  async listAudioRoutes(): Promise<PhoneAccessory[] | null> {
    const answer = await hostLink.call(name, 'listAudioRoutes');
    if (answer.kind !== 'answered') return null;
    return readList(answer.value).flatMap((item) => {
      const accessory = readObject(item);
      const route = accessory?.route;
      if (!accessory || (route !== 'bluetooth' && route !== 'wired')) return [];
      return {
        route,
        label: readText(accessory.label) ?? '',
        id: readText(accessory.id) ?? readInt(accessory.id)?.toString() ?? '',
        forCalls: readBool(accessory.forCalls) ?? true,
        address: readText(accessory.address) ?? '',
      };
    });
  },

  /** The microphone's name among those that the page can open; null when it can't be told. */
  async inputIdFor(which: 'headset' | 'builtin'): Promise<string | null> {
    return readText(whatItSaid(await hostLink.call(name, 'inputIdFor', { which })));
  },

  /** Whether a Bluetooth headset is ready to carry a voice; null when that is unknown. */
  async voiceLinkUp(): Promise<boolean | null> {
    return readBool(whatItSaid(await hostLink.call(name, 'voiceLinkUp')));
  },

  /** Whether the next sound makes the phone begin its music anew, with a gap. */
  async mediaStreamWillRestart(): Promise<boolean> {
    return saidYes(await hostLink.call(name, 'mediaStreamWillRestart'));
  },

  async freshMediaStream(): Promise<void> {
    await hostLink.call(name, 'freshMediaStream');
  },

  /** Counts the presses of a headset's call button, from `start` to `stop`. */
  callButtonCheck(action: 'start' | 'state' | 'stop'): Promise<unknown> {
    return hostLink.call(name, 'callButtonCheck', { action }).then(whatItSaid);
  },
};
