/*
 * Keeps the sound state of a pretend phone, on which two sides work: a test through the returned
 * object, the app through its calls on the wire. The route is not stored but worked out at each
 * read from the mode, the chosen route and the connected accessories, so a change to one of them
 * shows in the next answer. Connecting and disconnecting send an event; a change of mode or route
 * sends none.
 */
import type { AudioRoute, PhoneAccessory } from '../../src/host/channels/audioModeChannel.ts';
import type { HostWire } from './HostWire.ts';

export const bluetoothHeadset: PhoneAccessory = {
  route: 'bluetooth',
  label: 'Ridge 200',
  id: '21',
  forCalls: true,
  address: '02:00:00:00:00:21',
};

/** The phone's sound: its mode, where it goes, and what is connected. */
export function audio(wire: HostWire) {
  const tell = wire.events('audio_device_events');
  const devicesChanged = () => tell({ connected: phone.connected.length > 0, devices: phone.connected });
  /** Only in a call's mode does the app decide. */
  let chosen: AudioRoute | null = null;
  let check: { seen: number } | null = null;

  const phone = {
    mode: 'normal' as 'normal' | 'call' | 'media',
    connected: [] as PhoneAccessory[],
    isMuted: false,
    otherAppsAreQuiet: false,
    mediaStreamWillRestart: false,

    get route(): AudioRoute {
      // With only the Bluetooth headset connected and nothing chosen, the route is bluetooth in
      // normal mode and earpiece in a call. Outside a call the accessory connected last wins.
      if (phone.mode === 'call') return chosen ?? 'earpiece';
      return phone.connected.at(-1)?.route ?? 'speaker';
    },

    /** As a supporter is told them. */
    get facts() {
      const bluetooth = phone.connected.filter(({ route }) => route === 'bluetooth');
      return {
        /** Android's numbers for a call and for anything else. */
        audio_mode: phone.mode === 'call' ? 3 : 0,
        sco_on: isVoiceLinkUp(),
        a2dp_listed: bluetooth.length > 0,
        ble_listed: false,
        comm_device: chosen ?? 'none',
        bt_devices: bluetooth.length,
      };
    },

    connect(accessory = bluetoothHeadset): Promise<void> {
      phone.connected = [...phone.connected, accessory];
      return devicesChanged();
    },

    disconnect(accessory = bluetoothHeadset): Promise<void> {
      phone.connected = phone.connected.filter(({ id }) => id !== accessory.id);
      if (chosen === accessory.route) chosen = null;
      return devicesChanged();
    },

    /** Counts only while the app checks the headset. */
    pressCallButton(): void {
      if (check) check.seen++;
    },
  };

  const isVoiceLinkUp = () => phone.mode === 'call' && phone.route === 'bluetooth';

  // Without a device id, or with an empty one, each accessory is compared with its own id, so the
  // first on that route that carries calls is found.
  const carriesCalls = (wanted: unknown, deviceId: unknown = '') =>
    phone.connected.find(
      ({ route, id, forCalls }) => route === wanted && forCalls && (deviceId || id) === id,
    );

  function enter(mode: typeof phone.mode): void {
    phone.mode = mode;
    // A route picked for one call doesn't carry over to the next. Muting outlasts a change to
    // media mode and is lifted on the return to normal.
    if (mode !== 'call') chosen = null;
    if (mode === 'normal') phone.isMuted = false;
  }

  // The mode, the chosen route and the accessories outlast the page, so a reloaded app finds them
  // as they were.
  wire.whenThePageGoes(() => {
    phone.otherAppsAreQuiet = false;
    check = null;
  });
  wire.answer('corvane/audio_mode', {
    reset: () => enter('normal'),
    beginVoiceCommunication: () => enter('call'),
    endVoiceCommunication: () => enter('normal'),
    listenOverMedia: () => enter('media'),
    keepTheMediaLink: () => enter('media'),
    soundComesFirst() {
      phone.otherAppsAreQuiet = true;
    },
    soundGivesWay() {
      phone.otherAppsAreQuiet = false;
    },
    setVoiceOutputMuted({ muted }) {
      phone.isMuted = muted === true;
    },
    setAudioRoute({ route, deviceId }) {
      const taken =
        route === 'earpiece' || route === 'speaker' ? route : carriesCalls(route, deviceId)?.route;
      // A route that can't be had leaves the earlier choice in force, and the app is told false.
      chosen = taken ?? chosen;
      return taken !== undefined;
    },
    currentAudioRoute: () => phone.route,
    listAudioRoutes: () => phone.connected,
    // The browser's made-up microphones: its first is the phone's own, its last the headset's.
    async inputIdFor({ which }) {
      const ids = await wire.page.evaluate(async () =>
        (await navigator.mediaDevices.enumerateDevices()).flatMap(({ kind, deviceId }) =>
          kind === 'audioinput' ? deviceId : [],
        ),
      );
      if (which === 'builtin') return ids[0];
      return phone.connected.some(({ forCalls }) => forCalls) ? ids.at(-1) : null;
    },
    voiceLinkUp: isVoiceLinkUp,
    mediaStreamWillRestart: () => phone.mediaStreamWillRestart,
    freshMediaStream() {
      phone.mediaStreamWillRestart = false;
    },
    callButtonCheck({ action }) {
      const hasHeadset = carriesCalls('bluetooth') !== undefined;
      if (action === 'start') {
        check = hasHeadset ? { seen: 0 } : null;
        return check ? 'ready' : 'no_headset';
      }
      // Read before a stop clears the check, so the last answer still has the count: start, two
      // presses and stop give seen 2 with running false.
      const seen = { link_up: check !== null && hasHeadset, seen: check?.seen ?? 0 };
      if (action === 'stop') check = null;
      return { running: check !== null, ...seen };
    },
  });
  return phone;
}
