import type { HostWire, Values } from './HostWire.ts';
import type { talkService } from './talkService.ts';

/** Android's numbers. */
export const keyCodes = { volumeUp: 24, volumeDown: 25, camera: 27 };

/** The phone's keys. Each edge goes the way that is open then: behind other apps the talk service hears it. */
export function keys(wire: HostWire, service: ReturnType<typeof talkService>, isInFront: () => boolean) {
  const tell = wire.events('hardware_keys');

  const phone = {
    remembered: null as Values | null,
    intercepted: { volumeUp: false, volumeDown: false },

    down: (keyCode: number, { scanCode = 0, repeat = 0 } = {}) => send(0, keyCode, scanCode, repeat),
    up: (keyCode: number, { scanCode = 0 } = {}) => send(1, keyCode, scanCode, 0),
  };

  async function send(action: number, keyCode: number, scanCode: number, repeat: number): Promise<void> {
    if (!isInFront()) return service.hearKey(keyCode, action === 0);
    // A volume key that the app has not asked for changes the volume.
    if (keyCode === keyCodes.volumeUp && !phone.intercepted.volumeUp) return;
    if (keyCode === keyCodes.volumeDown && !phone.intercepted.volumeDown) return;
    await tell({
      action,
      keyCode,
      scanCode,
      repeat,
      deviceId: 2,
      deviceName: 'gpio-keys',
      source: 0x101,
      transport: 'built_in',
    });
  }

  wire.answer('hardware_keys', {
    rememberHotkeys(hotkeys) {
      phone.remembered = hotkeys;
      return true;
    },
  });
  wire.answer('key_capabilities', {
    deviceHasKeys: () => Object.fromEntries(Object.values(keyCodes).map((code) => [code, true])),
  });
  wire.answer('sensor_info', { hasAccelerometer: () => true });
  wire.answer('volume_keys_control', {
    setInterceptVolumeKeys({ volumeUp, volumeDown }) {
      phone.intercepted = { volumeUp: volumeUp === true, volumeDown: volumeDown === true };
    },
  });
  return phone;
}
