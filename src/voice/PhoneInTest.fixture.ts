/*
 * Plays the phone's audio channel for tests: questions are answered from fields that a test sets,
 * and most commands leave a word in told. A route that is accepted also moves the field at, so the
 * next question about the current route agrees with it.
 */
import type { AudioRoute, audioModeChannel, PhoneAccessory } from '../host/channels/audioModeChannel.ts';

export const headset = (label: string, address = '', id = label): PhoneAccessory => ({
  route: 'bluetooth',
  label,
  id,
  forCalls: true,
  address,
});

export const earphones: PhoneAccessory = { ...headset('Earphones'), route: 'wired' };

/** A phone whose sound can be led, with what is connected to it. */
export class PhoneInTest {
  connected: PhoneAccessory[] = [];
  /** Where the sound is. Null for a phone that doesn't say. */
  at: AudioRoute | null = 'earpiece';
  /**
   * This route is turned down and the sound stays where it was. Null turns none down.
   */
  refuses: AudioRoute | null = null;
  linkUp: boolean | null = true;
  willRestart = false;
  /** What it was told, in its order. */
  told: string[] = [];

  readonly channel: typeof audioModeChannel = {
    isThere: true,
    reset: async () => {},
    soundComesFirst: async () => {},
    soundGivesWay: async () => {},
    beginVoiceCommunication: async () => this.note('call mode'),
    endVoiceCommunication: async () => this.note('normal mode'),
    listenOverMedia: async () => this.note('music mode'),
    keepTheMediaLink: async (why) => this.note(why),
    setVoiceOutputMuted: async () => {},
    setAudioRoute: async (route, deviceId) => {
      // Noted before it is decided, so told holds the refused attempts too. An empty deviceId is
      // left out: 'earpiece' with '' gives 'earpiece'.
      this.note([route, deviceId].filter(Boolean).join(' '));
      const takesNoCalls = this.connected.some(({ id, forCalls }) => id === deviceId && !forCalls);
      if (route === this.refuses || (route === 'bluetooth' && takesNoCalls)) return false;
      this.at = route;
      return true;
    },
    currentAudioRoute: async () => this.at,
    listAudioRoutes: async () => this.connected,
    inputIdFor: async (which) => `${which} microphone`,
    voiceLinkUp: async () => this.linkUp,
    mediaStreamWillRestart: async () => this.willRestart,
    freshMediaStream: async () => this.note('fresh music'),
    callButtonCheck: async () => null,
  };

  private note(what: string): void {
    this.told.push(what);
  }
}
