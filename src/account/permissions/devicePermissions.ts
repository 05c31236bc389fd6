import { Subject } from 'rxjs';
import { browserPermission } from '../../host/browserPermission.ts';
import { type PermissionStatus, permissionsChannel } from '../../host/channels/permissionsChannel.ts';
import { askToReadPosition } from '../../host/readPosition.ts';
import type { AppPermission } from './AppPermission.ts';

const allowed = new Subject<AppPermission>();

/** The part of `PlatformPermissions` that needs no screen. */
export const devicePermissions = {
  /** Without asking the person. */
  status: async (permission: AppPermission): Promise<PermissionStatus> =>
    (await permissionsChannel.status(permission)) ?? browserStatus(permission),

  /** Asks the person, where that still helps. */
  async request(permission: AppPermission): Promise<PermissionStatus> {
    const status = (await permissionsChannel.request(permission)) ?? (await askInTheBrowser(permission));
    if (status === 'granted') allowed.next(permission);
    return status;
  },

  /** Tells what the person has allowed when they were asked. */
  allowed: allowed.asObservable(),
};

const browserNames = {
  location: 'geolocation',
  microphone: 'microphone',
  notifications: 'notifications',
  camera: 'camera',
  nearbyDevices: null,
  photos: null,
} as const satisfies Record<AppPermission, PermissionName | null>;

/** Once refused, a browser never asks again by itself. */
const browserStates = { granted: 'granted', prompt: 'denied', denied: 'permanentlyDenied' } as const;

async function browserStatus(
  permission: AppPermission,
  how?: { afresh: boolean },
): Promise<PermissionStatus> {
  const name = browserNames[permission];
  const status = name && (await browserPermission(name, how));
  return status ? browserStates[status.state] : 'denied';
}

/** A browser asks when a page wants to use something. */
async function askInTheBrowser(permission: AppPermission): Promise<PermissionStatus> {
  try {
    if (permission === 'notifications') await Notification.requestPermission();
    if (permission === 'location') await askToReadPosition();
    if (permission === 'microphone') await wantAStream({ audio: true });
    if (permission === 'camera') await wantAStream({ video: true });
  } catch (error) {
    // Without a microphone there is nothing to allow, and whoever has none may still listen.
    const isMissing = error instanceof DOMException && error.name === 'NotFoundError';
    if (permission === 'microphone' && isMissing) return 'granted';
    // Refused, or allowed and out of order: the status knows.
  }
  return browserStatus(permission, { afresh: true });
}

async function wantAStream(kind: MediaStreamConstraints): Promise<void> {
  const stream = await navigator.mediaDevices.getUserMedia(kind);
  for (const track of stream.getTracks()) track.stop();
}
