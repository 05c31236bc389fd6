import type {
  CustomerClientPlatform,
  CustomerClientPlatformDescriptorModel,
} from '../../host/ThisAppsPlatformDescriptor.ts';
import { customerClientPlatformWords } from '../../host/ThisAppsPlatformDescriptor.ts';

/** This installation as a device of an account. */
export interface CustomerDeviceDescriptorModel {
  readonly deviceId: string;
  readonly platform: CustomerClientPlatform;
  readonly appVersion: string;
  readonly deviceModel: string;
  readonly deviceFingerprintHash: string;
  readonly displayName: string;
  readonly osName: string;
  readonly clientPlatform: CustomerClientPlatformDescriptorModel;
}

const hashPrefix = 'sha256:';

export const CustomerDeviceDescriptorModel = {
  toJson: (device: CustomerDeviceDescriptorModel) => ({
    device_id: device.deviceId,
    platform: customerClientPlatformWords[device.platform],
    app_version: device.appVersion,
    device_model: device.deviceModel,
    device_fingerprint_hash: device.deviceFingerprintHash,
    display_name: device.displayName,
    os_name: device.osName,
    client_platform: device.clientPlatform,
  }),

  /** What requests say of the device; its platform travels beside it. */
  toCustomerApiJson: (device: CustomerDeviceDescriptorModel) => ({
    device_fingerprint_hash: CustomerDeviceDescriptorModel.canonicalFingerprintHash(device),
    ...(device.displayName.trim() && { display_name: device.displayName }),
  }),

  canonicalFingerprintHash(device: CustomerDeviceDescriptorModel): string {
    const hash = device.deviceFingerprintHash.trim();
    if (hash) return hash;
    return device.deviceId.startsWith(hashPrefix) ? device.deviceId : hashPrefix + device.deviceId;
  },
};
