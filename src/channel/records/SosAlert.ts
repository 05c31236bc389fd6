import type { SosModel } from './SosModel.ts';

/** A call for help on the channel. Connections come and go: it is known by its caller and its request. */
export interface SosAlert extends SosModel {
  /** Which call it is. Null where the service doesn't say. */
  readonly requestId: string | null;
  /** Whose it is, as the list of members had them. Their line may have broken since. */
  readonly userId: number | null;
  /** This device's connection over which it was told last, and which would have brought its end too. */
  readonly toldOver: string | null;
}
