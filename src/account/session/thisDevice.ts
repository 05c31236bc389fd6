import { ReadableDeviceName } from '../../host/ReadableDeviceName.ts';
import { ThisAppsPlatformDescriptor } from '../../host/ThisAppsPlatformDescriptor.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { withLock } from '../../storage/withLock.ts';
import type { CustomerDeviceDescriptorModel } from '../contract/CustomerDeviceDescriptorModel.ts';

export const deviceIdKey = 'customer_device_id';

/** A device that doesn't know its id, since it is new or has lost it, makes one. */
export async function thisDevice(store: SharedPrefsStorageService): Promise<CustomerDeviceDescriptorModel> {
  const known = (await store.getSecureStringValue(deviceIdKey))?.trim();
  return describeDevice(known || (await withLock(deviceIdKey, () => anId(store))));
}

/** Another page may have made one in the same moment. */
async function anId(store: SharedPrefsStorageService): Promise<string> {
  const stored = (await store.getSecureStringValueFresh(deviceIdKey))?.trim();
  if (stored) return stored;
  const id = crypto.randomUUID();
  await store.setSecureStringValue(deviceIdKey, id);
  return id;
}

async function describeDevice(deviceId: string): Promise<CustomerDeviceDescriptorModel> {
  return {
    deviceId,
    deviceFingerprintHash: await fingerprintHash(deviceId),
    displayName: await ReadableDeviceName.get(),
    clientPlatform: ThisAppsPlatformDescriptor.build(),
  };
}

/** The server knows the device by this; the id itself never leaves it. */
export async function fingerprintHash(deviceId: string): Promise<string> {
  const digest = await crypto.subtle.digest('SHA-256', new TextEncoder().encode(deviceId.trim()));
  const digits = [...new Uint8Array(digest)].map((byte) => byte.toString(16).padStart(2, '0'));
  return `sha256:${digits.join('')}`;
}
