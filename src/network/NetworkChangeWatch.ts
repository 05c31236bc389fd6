import { concatMap, filter, type Subscription, skip } from 'rxjs';
import { onceQuietFor } from '../host/onceQuietFor.ts';
import { Connectivity } from './Connectivity.ts';

/** Devices often report several changes on the way from one network to another. */
const settlesWithin = 600;

/** Tells when the device has come to another network, or back to one. */
export class NetworkChangeWatch {
  static readonly instance = new NetworkChangeWatch();

  private watching: Subscription | undefined;

  /** What is called then makes ready for the new network; the next change waits until it has. */
  start(roadChanged: () => unknown): void {
    this.watching ??= Connectivity.changes
      .pipe(
        skip(1),
        filter((kind) => kind !== 'none'),
        onceQuietFor(settlesWithin),
        concatMap(async () => {
          try {
            await roadChanged();
          } catch {
            // The app goes on with what it had.
          }
        }),
      )
      .subscribe();
  }

  stop(): void {
    this.watching?.unsubscribe();
    this.watching = undefined;
  }
}
