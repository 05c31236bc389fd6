import type { ConnectivityKind } from './Connectivity.ts';

export interface PttNetworkTransition {
  readonly from: ConnectivityKind;
  readonly to: ConnectivityKind;
}

/** Tells a channel's connection that the network under it has changed. */
export class PttNetworkTransitionTracker {
  private last: ConnectivityKind | undefined;

  /** Null when nothing changed, and for the first kind ever. Where nobody needs a connection, the kind is only remembered. */
  observe(kind: ConnectivityKind, isNeeded: boolean): PttNetworkTransition | null {
    const from = this.last;
    this.last = kind;
    return isNeeded && from && from !== kind ? { from, to: kind } : null;
  }
}
