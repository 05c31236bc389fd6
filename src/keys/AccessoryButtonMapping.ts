import type { HwKeyEvent } from '../host/channels/hardwareKeysChannel.ts';

/** Which button of which device was pressed, as the phone knows it again. Empty where it did not say. */
export interface AccessoryButtonMapping {
  readonly transport: string;
  readonly deviceDescriptor: string;
  readonly deviceFingerprint: string;
  readonly buttonFingerprint: string;
  readonly canonicalButtonFingerprint: string;
}

export const AccessoryButtonMapping = {
  fromKeyEvent: ({ origin }: HwKeyEvent): AccessoryButtonMapping => ({
    transport: origin?.transport ?? '',
    deviceDescriptor: origin?.deviceDescriptor ?? '',
    deviceFingerprint: origin?.deviceFingerprint ?? '',
    buttonFingerprint: origin?.buttonFingerprint ?? '',
    canonicalButtonFingerprint: origin?.canonicalButtonFingerprint ?? '',
  }),
};
