import type { Device } from 'mediasoup-client/types';

/** What speaks the router's codecs. The library comes with the first channel that is joined. */
export async function newMediaDevice(): Promise<Device> {
  const { Device } = await import('mediasoup-client');
  return Device.factory();
}
