import type { Device } from 'mediasoup-client/types';
import { type Observable, Subscription, type TeardownLogic } from 'rxjs';
import type { AccountRepositoryException } from '../../account/contract/AccountRepositoryException.ts';
import { ClientOperationGuardrails } from '../../network/ClientOperationGuardrails.ts';
import { Connectivity, type ConnectivityKind } from '../../network/Connectivity.ts';
import type { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { LiveStateService } from '../live/LiveStateService.ts';
import { ChannelOutput } from '../sound/ChannelOutput.ts';
import { FloorEvents } from '../sound/FloorEvents.ts';
import { FloorRequests } from '../sound/FloorRequests.ts';
import { MediaSession } from '../sound/MediaSession.ts';
import { Microphone } from '../sound/Microphone.ts';
import { newMediaDevice } from '../sound/newMediaDevice.ts';
import { RemoteSpeakers } from '../sound/RemoteSpeakers.ts';
import { VoiceHolds } from '../sound/VoiceHolds.ts';
import { VoiceMetrics } from '../sound/VoiceMetrics.ts';
import { VoiceTracing } from '../sound/VoiceTracing.ts';
import { VoiceWatches } from '../sound/VoiceWatches.ts';
import { Admission, type RtcAdmissionRequester } from './Admission.ts';
import { ChannelMessages } from './ChannelMessages.ts';
import { ChannelSync } from './ChannelSync.ts';
import { Connection } from './Connection.ts';
import { JoinAnswer } from './JoinAnswer.ts';
import { Joining } from './Joining.ts';
import { LocationSharing } from './LocationSharing.ts';
import { NetworkTransitions } from './NetworkTransitions.ts';
import { Notices } from './Notices.ts';
import { Rebuilding } from './Rebuilding.ts';
import { Recovery } from './Recovery.ts';
import { Requests } from './Requests.ts';
import { Roster } from './Roster.ts';
import type { SessionEvents } from './SessionEvents.ts';
import type { SessionHooks } from './SessionHooks.ts';
import { SessionState } from './SessionState.ts';
import { type OpenSocket, signalingSockets } from './SignalingSocket.ts';
import { SosAlerts } from './SosAlerts.ts';
import { SosCalls } from './SosCalls.ts';
import { SosPlace } from './SosPlace.ts';
import { VoiceLifecycle } from './VoiceLifecycle.ts';
import { Whispers } from './Whispers.ts';

type LiveNews = Pick<LiveStateService, 'handle' | 'lineOpened' | 'refillNeeded'>;

/** Whoever has begun a session. It may have others after it. */
export interface SessionOwner {
  /** Asked for an admission before a lost connection is made again. */
  rtcAdmissionRequester: RtcAdmissionRequester | null;
  /** Told when the channel is refused for good. Without it, the channel is just left. */
  onRejoinRefused: ((refusal: AccountRepositoryException) => unknown) | null;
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
 * One account's session with the voice service: what is known of it, and the parts that work on it together. The next
 * account gets another one, so nothing has to be emptied.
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
  private readonly things = new Subscription();

  readonly state: SessionState;
  readonly lifecycle = new VoiceLifecycle();
  readonly guardrails = new ClientOperationGuardrails();

  readonly notices = new Notices(this);
  readonly requests = new Requests(this);
  readonly admission = new Admission(this);
  readonly connection = new Connection(this);
  readonly joining = new Joining(this);
  readonly answer = new JoinAnswer(this);
  readonly recovery = new Recovery(this);
  readonly rebuilding = new Rebuilding(this);
  readonly network = new NetworkTransitions(this);
  readonly sync = new ChannelSync(this);

  readonly roster = new Roster(this);
  readonly messages = new ChannelMessages(this);
  readonly whispers = new Whispers(this);
  readonly sos = new SosCalls(this);
  readonly sosPlace = new SosPlace(this);
  readonly alerts = new SosAlerts(this);
  readonly location = new LocationSharing(this);

  readonly media = new MediaSession(this);
  readonly microphone = new Microphone(this);
  readonly floor = new FloorRequests(this);
  readonly floorEvents = new FloorEvents(this);
  readonly speakers = new RemoteSpeakers(this);
  readonly output = new ChannelOutput(this);
  readonly watches = new VoiceWatches(this);
  readonly holds = new VoiceHolds(this);
  readonly metrics = new VoiceMetrics(this);
  readonly tracing = new VoiceTracing(this);

  constructor(store: SharedPrefsStorageService, events: SessionEvents, surroundings: SessionSurroundings) {
    this.store = store;
    this.events = events;
    this.state = new SessionState(store);
    this.hooks = surroundings.hooks;
    this.liveState = surroundings.liveState ?? new LiveStateService();
    this.openSocket = surroundings.openSocket ?? signalingSockets();
    this.connectivity = surroundings.connectivity ?? Connectivity.changes;
    this.newDevice = surroundings.newDevice ?? newMediaDevice;
    this.owner = surroundings.owner ?? { rtcAdmissionRequester: null, onRejoinRefused: null };
  }

  /** Follows what happens around it, until its end. */
  start(): void {
    this.network.watchNetworkTransitions();
    this.output.start();
    this.holds.start();
    this.sos.start();
    this.sosPlace.start();
  }

  /** A subscription or a function: it is ended with the session. */
  add(thing: TeardownLogic): void {
    this.things.add(thing);
  }

  /** The person is off the channel by then. */
  end(): void {
    this.things.unsubscribe();
  }
}
