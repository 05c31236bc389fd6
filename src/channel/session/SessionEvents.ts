import { BehaviorSubject, Subject } from 'rxjs';
import type { PositionFix } from '../../host/PositionFix.ts';
import type { ClientGuardrailNotice } from '../ClientGuardrailNotice.ts';
import { OwnSos } from '../sos/OwnSos.ts';
import type { SosEventSubmissionState } from '../sos/SosEventSubmissionState.ts';
import { StayEvents } from './StayEvents.ts';

/** Everything that a session tells, on one channel after another. Once it is closed, it reaches no listener. */
export class SessionEvents extends StayEvents {
  /** The connection was lost or closed. */
  readonly disconnected = new Subject<void>();
  /** The session is over, and nothing will bring it back. Not told on the way to another channel. */
  readonly closed = new Subject<void>();
  readonly guardrailNotice = new Subject<ClientGuardrailNotice>();
  readonly ownSos = new BehaviorSubject(OwnSos.none);
  /** Where this person is, while it is on. `isUntold`: the others don't hear of it. */
  readonly ownSosPlace = new BehaviorSubject<(PositionFix & { readonly isUntold: boolean }) | null>(null);
  readonly sosSubmission = new Subject<SosEventSubmissionState>();

  protected closeEvents(): void {
    for (const stream of Object.values(this)) if (stream instanceof Subject) stream.complete();
  }
}
