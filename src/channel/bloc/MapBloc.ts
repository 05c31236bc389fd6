import { BehaviorSubject, type Subscription } from 'rxjs';
import type { PositionFix } from '../../host/PositionFix.ts';
import type { ReceiveUsersLocations } from '../records/ReceiveUsersLocations.ts';
import type { SocketRepository } from '../SocketRepository.ts';

export type MapState =
  | { kind: 'MapInitial' }
  | { kind: 'GetUserLocation'; locations: readonly ReceiveUsersLocations[] }
  | { kind: 'SendLoCationDone' };

/** Where the others on the channel are, and where this person is for them. */
export class MapBloc {
  readonly state = new BehaviorSubject<MapState>({ kind: 'MapInitial' });
  /** The latest list, whatever was sent since. */
  readonly locations = new BehaviorSubject<readonly ReceiveUsersLocations[]>([]);

  private readonly session: SocketRepository;
  private readonly following: Subscription;

  constructor(session: SocketRepository) {
    this.session = session;
    this.following = session.locations.subscribe((locations) => {
      this.locations.next(locations);
      this.state.next({ kind: 'GetUserLocation', locations });
    });
  }

  /** The session decides whether the position may leave the device, and when. */
  sendUserLocation(fix: PositionFix): void {
    this.session.sendLocation(fix);
    this.state.next({ kind: 'SendLoCationDone' });
  }

  forget(): void {
    this.locations.next([]);
    this.state.next({ kind: 'MapInitial' });
  }

  close(): void {
    this.following.unsubscribe();
    this.locations.complete();
    this.state.complete();
  }
}
