/*
 * Gathers one telemetry record. The position comes first, since there is no record without it;
 * battery, network, device and permissions are then read side by side and laid over the base that
 * `recordOf` makes from the fix. A side read that fails costs only its own fields.
 */
import { PlatformPermissions } from '../../account/permissions/PlatformPermissions.ts';
import { ServerClock } from '../../account/requests/ServerClock.ts';
import { deviceInfoChannel } from '../../host/channels/deviceInfoChannel.ts';
import { permissionsChannel } from '../../host/channels/permissionsChannel.ts';
import { PositionFix } from '../../host/PositionFix.ts';
import { readBattery } from '../../host/readBattery.ts';
import { lastKnownPosition, readPosition } from '../../host/readPosition.ts';
import { versionToRead } from '../../host/versionToRead.ts';
import { Connectivity } from '../../network/Connectivity.ts';
import type { JsonObject } from '../../network/contractReaders.ts';

export type TelemetryRecord = JsonObject & { readonly latitude: number; readonly longitude: number };

/** Reads the device, and asks the person nothing. What can't be told is left out. */
export const DeviceTelemetryCollector = {
  /** Null without a position. */
  async collect(): Promise<TelemetryRecord | null> {
    // Only a plain false ends it here; with another answer the reading is tried.
    if ((await permissionsChannel.isLocationOn()) === false) return null;
    const { fix: fresh } = await readPosition({ accuracy: 'medium', timeout: 12_000 });
    // The remembered position is asked for only when no fresh one came in time.
    const fix = fresh ?? (await lastKnownPosition());
    if (!fix) return null;
    const reads = [battery(), network(), device(), permissions()];
    // Each read has its own catch, because `Promise.all` would otherwise reject at the first
    // failure and lose the position too.
    const more = await Promise.all(reads.map((read) => read.catch(() => ({}))));
    // On equal names the later part would win. The parts share no field names now, and a new field
    // should keep it so.
    return Object.assign(recordOf(fix), ...more);
  },
};

function recordOf(fix: PositionFix): TelemetryRecord {
  const accuracy = whole(fix.accuracyMetres, 0) ?? 0;
  // Rounding can reach the full circle: 359.6 becomes 360, and the remainder below makes it 0. An
  // unknown heading stays undefined, which `JSON.stringify` drops.
  const heading = whole(fix.heading, 0);
  return {
    captured_at: ServerClock.stamp(PositionFix.isNew(fix) ? new Date() : fix.at),
    location_source: 'gps',
    accuracy_m: Math.min(accuracy, 10_000),
    latitude: fix.latitude,
    longitude: fix.longitude,
    consent: { location_telemetry: true, policy_revision: 'customer-policy-c0' },
    throttle: { min_interval_seconds: 30 },
    ptt_state: 'idle',
    sos_state: 'clear',
    foreground_background_state: 'foreground',
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone || 'unknown',
    locale: navigator.language || 'en',
    altitude_m: whole(fix.altitudeMetres),
    speed_mps: whole(fix.metresPerSecond, 0),
    heading_deg: heading && heading % 360,
    // No position that a page is given carries such a mark.
    is_mock_location: false,
  };
}

/**
 * The limit is tested before rounding, so -0.4 with a limit of 0 gives undefined and not 0.
 * Without a limit, as for the altitude, -3.6 gives -4. Null, NaN and infinities give undefined.
 */
function whole(value: number | null, atLeast = Number.NEGATIVE_INFINITY): number | undefined {
  return value !== null && Number.isFinite(value) && value >= atLeast ? Math.round(value) : undefined;
}

async function battery(): Promise<JsonObject> {
  const read = await readBattery();
  if (!read) return {};
  const { percent, state } = read;
  const charging_state = state === 'discharging' ? 'unplugged' : 'charging';
  return { battery: { percent, battery_state: state, charging_state } };
}

async function network(): Promise<JsonObject> {
  const kind = Connectivity.current();
  // Asked on every kind of connection, since the IP address comes with this answer. The `wifi`
  // part itself goes out only on wifi, and only if a name or a bssid is left after cleaning.
  const told = await deviceInfoChannel.wifi();
  const [ssid, bssid] = [cleanWifi(told.ssid), cleanWifi(told.bssid)];
  const wifi = { ssid, bssid: bssid === '00:00:00:00:00:00' ? undefined : bssid };
  return {
    connection_type: kind === 'mobile' ? 'cellular' : kind,
    ...(kind === 'wifi' && (wifi.ssid || wifi.bssid) && { wifi }),
    ip_address: cleanWifi(told.ip),
  };
}

/** Android puts a network's name in quotes, and has words of its own for none. */
function cleanWifi(text: string | null): string | undefined {
  const name = text?.trim() ?? '';
  // Takes off one outer pair of quotes: "Home" in quotes becomes Home, and an empty pair becomes
  // undefined. The `s` flag lets a name contain line breaks.
  return name === '<unknown ssid>' ? undefined : name.replace(/^"(.*)"$/s, '$1') || undefined;
}

async function device(): Promise<JsonObject> {
  // Without an answer from the channel, only the app's version is reported.
  const info = await deviceInfoChannel.read();
  return {
    ...(info && {
      platform: 'android',
      device_model: `${info.manufacturer} ${info.model}`.trim(),
      os_version: `Android ${info.release}`,
    }),
    app_version: versionToRead,
  };
}

async function permissions(): Promise<JsonObject> {
  const word = async (permission: 'location' | 'microphone' | 'notifications') => {
    const status = await PlatformPermissions.status(permission);
    return status === 'permanentlyDenied' ? 'denied' : status;
  };
  // Read one after another within one part: if one status fails, `collect` drops all three.
  return {
    permission_location: await word('location'),
    permission_mic: await word('microphone'),
    permission_notifications: await word('notifications'),
  };
}
