/*
 * Publishes whether the device has a network, once Connectivity.changes has been quiet for three
 * seconds.
 */
import { BehaviorSubject, type Subscription } from 'rxjs';
import { onceQuietFor } from '../host/onceQuietFor.ts';
import { Connectivity } from './Connectivity.ts';
import { NetworkInfo } from './NetworkInfo.ts';

export interface NetworkInfoState {
  readonly isConnected: boolean;
}

/** A network that is gone for a moment is no news. */
const settlesWithin = 3000;

export class NetworkInfoBloc {
  readonly state = new BehaviorSubject<NetworkInfoState>({ isConnected: true });

  private readonly following: Subscription;

  constructor() {
    // The state is asked for after the wait, not taken from the change. The comparison keeps a
    // move from wifi to mobile from being told as news.
    this.following = Connectivity.changes.pipe(onceQuietFor(settlesWithin)).subscribe(() => {
      const isConnected = NetworkInfo.isConnected();
      if (isConnected !== this.state.value.isConnected) this.state.next({ isConnected });
    });
  }

  /**
   * Ends the state for its subscribers too, so the bloc can't be used again.
   */
  close(): void {
    this.following.unsubscribe();
    this.state.complete();
  }
}
