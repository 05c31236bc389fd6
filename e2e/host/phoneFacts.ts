/*
 * Gathers a report on the phone from the host's parts. They are read when `header` or `audioNow`
 * is called, not when `phoneFacts` runs, so a report shows the state of that moment. The device's
 * make and the network are fixed.
 */
import type { Values } from './HostWire.ts';
import type { PracticeHost } from './PracticeHost.ts';

export interface PhoneFacts {
  header(): Values;
  audioNow(): Values;
}

/** What a supporter is told of the phone, from the state of its parts. */
export function phoneFacts(host: PracticeHost): PhoneFacts {
  return {
    header: () => ({
      device: { manufacturer: 'Practice', model: 'Phone', soc: 'Practice P1' },
      os: {
        android_release: host.device.info.release,
        sdk: 34,
        skin: 'PracticeUI',
        skin_version: '6.1',
        build_display: 'PR1.240101.001',
      },
      app: { version_name: '1.0.0', version_code: 1, installer: 'com.android.vending' },
      power: {
        ignoring_battery_optimizations: host.reachability.batteryExempt,
        background_restricted: false,
        standby_bucket: 'active',
      },
      permissions: { full_screen_intent: host.reachability.fullScreenCalls },
      headset: {
        connected: host.audio.connected.map(({ label, route }) => ({ name: label, type: route })),
        media_session: { held: host.talkService.isRunning },
      },
      audio: { mode: host.audio.facts.audio_mode },
      network: { type: 'wifi', vpn: false, locale_country: 'NO' },
    }),
    // An idle source gives an empty array, which `flat` removes: a playing voice note without a
    // ringtone gives `['media']`, and silence gives `[]`.
    audioNow: () => ({
      ...host.audio.facts,
      players: [host.voiceService.state.playing ? 'media' : [], host.ringer.tone ? 'ringtone' : []].flat(),
    }),
  };
}
