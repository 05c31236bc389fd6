import type { Device } from 'mediasoup-client/types';
import { type Observable, Subscription, type TeardownLogic } from 'rxjs';
import type { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import { ActiveRestrictionStore } from '../../account/rights/ActiveRestriction.ts';
import { ClientOperationGuardrails } from '../../network/ClientOperationGuardrails.ts';
import { Connectivity, type ConnectivityKind } from '../../network/Connectivity.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { LiveStateService } from '../live/LiveStateService.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { OwnSosCall } from '../sos/OwnSosCall.ts';
import { SosPlace } from '../sos/SosPlace.ts';
import { ChannelOutput } from '../sound/ChannelOutput.ts';
import { newMediaDevice } from '../sound/newMediaDevice.ts';
import { VoiceHolds } from '../sound/VoiceHolds.ts';
import { VoiceMetrics } from '../sound/VoiceMetrics.ts';
import { Admission, type RtcAdmissionRequester } from './Admission.ts';
import { ChannelStay } from './ChannelStay.ts';
import { Connection } from './Connection.ts';
import { Joining } from './Joining.ts';
import { Line } from './Line.ts';
import { NetworkTransitions } from './NetworkTransitions.ts';
import { Notices } from './Notices.ts';
import { passOn } from './passOn.ts';
import { Requests } from './Requests.ts';
import type { SessionEvents } from './SessionEvents.ts';
import type { SessionHooks } from './SessionHooks.ts';
import { type OpenSocket, signalingSockets } from './SignalingSocket.ts';

type LiveNews = Pick<LiveStateService, 'handle' | 'lineOpened' | 'refillNeeded'>;

/** Whoever has begun a session. It may have others after it. */
export interface SessionOwner {
  /** Asked for an admission before a lost connection is made again. */
  rtcAdmissionRequester: RtcAdmissionRequester | null;
  /** Told when the channel is refused for good. Without it, the channel is just left. */
  onRejoinRefused: ((refusal: AccountRepositoryException) => unknown) | null;
  /** Told each time when somebody who calls for help is refused it for now. */
  onSosKeptOut: (() => unknown) | null;
}

/** What a session finds around it. */
export interface SessionSurroundings {
  readonly hooks: SessionHooks;
  /** Takes the server's news about the account, which come over the same connection. */
  readonly liveState?: LiveNews;
  readonly openSocket?: OpenSocket;
  readonly connectivity?: Observable<ConnectivityKind>;
  readonly newDevice?: () => Promise<Device>;
  readonly owner?: SessionOwner;
}

/**
 * One account's session with the voice service: what goes on from one channel to the next, and the present stay on one.
 * The next account gets another session, so nothing has to be emptied.
 */
export class VoiceSession {
  readonly store: SharedPrefsStorageService;
  readonly events: SessionEvents;
  readonly hooks: SessionHooks;
  readonly liveState: LiveNews;
  readonly openSocket: OpenSocket;
  readonly connectivity: Observable<ConnectivityKind>;
  readonly newDevice: () => Promise<Device>;
  readonly owner: SessionOwner;
  readonly line: Line;
  readonly guardrails = new ClientOperationGuardrails();
  /** Where the person is now. Nobody keeps it: after a wait it may be another. */
  stay: ChannelStay;
  private readonly things = new Subscription();

  readonly notices = new Notices(this);
  readonly requests = new Requests(this);
  readonly admission = new Admission(this);
  readonly connection = new Connection(this);
  readonly joining = new Joining(this);
  readonly network = new NetworkTransitions(this);

  readonly sos = new OwnSosCall(this);
  readonly sosPlace = new SosPlace(this);

  readonly output = new ChannelOutput(this);
  readonly holds = new VoiceHolds(this);
  readonly metrics = new VoiceMetrics(this);

  constructor(store: SharedPrefsStorageService, events: SessionEvents, surroundings: SessionSurroundings) {
    this.store = store;
    this.events = events;
    this.line = new Line(store);
    this.hooks = surroundings.hooks;
    this.liveState = surroundings.liveState ?? new LiveStateService();
    this.openSocket = surroundings.openSocket ?? signalingSockets();
    this.connectivity = surroundings.connectivity ?? Connectivity.changes;
    this.newDevice = surroundings.newDevice ?? newMediaDevice;
    this.owner = surroundings.owner ?? {
      rtcAdmissionRequester: null,
      onRejoinRefused: null,
      onSosKeptOut: null,
    };
    this.stay = this.newStay();
  }

  /** Follows what happens around it, until its end. */
  start(): void {
    this.network.watchNetworkTransitions();
    this.output.start();
    this.holds.start();
    this.sos.start();
    this.sosPlace.start();
    this.add(
      ActiveRestrictionStore.instance.current.subscribe(() => this.stay.floorEvents.restrictionChanged()),
    );
  }

  /**
   * The person is off their channel. The new stay is there first: whoever hears of the end finds nobody around. A call
   * for help stops only where they have chosen to leave. Else it goes out on the next channel.
   */
  comeOff({ isTheirWish }: { isTheirWish: boolean }): void {
    const { stay } = this;
    this.stay = this.newStay(stay.lifecycle.joinGeneration);
    this.guardrails.recordReconnectSucceeded();
    // Before the sound ends, which would count as a break.
    this.sos.interrupted(isTheirWish ? 'leftChannel' : 'inDoubt');
    stay.end();
    this.stay.floor.emitFloorState(PttFloorControlState.idle);
  }

  /** A subscription or a function: it is ended with the session. */
  add(thing: TeardownLogic): void {
    this.things.add(thing);
  }

  /** The person is off the channel by then. */
  end(): void {
    this.things.unsubscribe();
  }

  private newStay(attemptsBefore?: number): ChannelStay {
    const stay = new ChannelStay(this, attemptsBefore);
    stay.add(passOn(stay.events, this.events));
    return stay;
  }
}
