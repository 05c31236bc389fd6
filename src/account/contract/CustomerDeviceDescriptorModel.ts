import type { CustomerClientPlatformDescriptorModel } from '../../host/ThisAppsPlatformDescriptor.ts';

/** This installation as a device of an account. */
export interface CustomerDeviceDescriptorModel {
  readonly deviceId: string;
  readonly deviceFingerprintHash: string;
  readonly displayName: string;
  readonly clientPlatform: CustomerClientPlatformDescriptorModel;
}

const hashPrefix = 'sha256:';

export const CustomerDeviceDescriptorModel = {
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
