import { EMPTY, fromEvent, type Observable } from 'rxjs';
import { hostLink } from '../HostLink.ts';
import { inAndroidHost } from '../inAndroidHost.ts';

/** Only a secure page has them. */
const devices: EventTarget | undefined = globalThis.navigator?.mediaDevices;

/** A headset, a loudspeaker or a microphone came or went. A phone also tells which; a browser only that it is so. */
export const audioDevicesChanged: Observable<unknown> = inAndroidHost
  ? hostLink.events('audio_device_events')
  : devices
    ? fromEvent(devices, 'devicechange')
    : EMPTY;
