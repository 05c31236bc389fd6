import type { ReceiveUsersLocations } from '../../channel/records/ReceiveUsersLocations.ts';
import type { SosModel } from '../../channel/records/SosModel.ts';

/** A caller's device looks for its position once the call is out, and tells it afterwards. */
export function whereCallerIs(call: SosModel, shared: readonly ReceiveUsersLocations[]): SosModel {
  const { latitude = 0, longitude = 0 } =
    shared.find(({ socketId }) => socketId === call.socketId)?.location ?? {};
  // News without a position reads as zero.
  return latitude === 0 && longitude === 0 ? call : { ...call, latitude, longitude };
}
