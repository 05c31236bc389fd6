import { Subscription, type TeardownLogic } from 'rxjs';
import { SosAlerts } from '../sos/SosAlerts.ts';
import { FloorEvents } from '../sound/FloorEvents.ts';
import { FloorRequests } from '../sound/FloorRequests.ts';
import { MediaSession } from '../sound/MediaSession.ts';
import { Microphone } from '../sound/Microphone.ts';
import { RemoteSpeakers } from '../sound/RemoteSpeakers.ts';
import { VoiceTracing } from '../sound/VoiceTracing.ts';
import { VoiceWatches } from '../sound/VoiceWatches.ts';
import { ChannelMessages } from './ChannelMessages.ts';
import { ChannelSync } from './ChannelSync.ts';
import { JoinAnswer } from './JoinAnswer.ts';
import { LocationSharing } from './LocationSharing.ts';
import { Rebuilding } from './Rebuilding.ts';
import { Recovery } from './Recovery.ts';
import { Roster } from './Roster.ts';
import { StayEvents } from './StayEvents.ts';
import { StayState } from './StayState.ts';
import { VoiceLifecycle } from './VoiceLifecycle.ts';
import type { VoiceSession } from './VoiceSession.ts';
import { Whispers } from './Whispers.ts';

/**
 * A person's time on one channel: from their wish to be there, over every break, until they are off it. The next
 * channel gets another one, so nothing has to be emptied. On no channel there is one without a room.
 */
export class ChannelStay {
  readonly session: VoiceSession;
  readonly events = new StayEvents();
  readonly state = new StayState();
  readonly lifecycle: VoiceLifecycle;
  private readonly things = new Subscription();

  readonly answer = new JoinAnswer(this);
  readonly recovery = new Recovery(this);
  readonly rebuilding = new Rebuilding(this);
  readonly sync = new ChannelSync(this);

  readonly roster = new Roster(this);
  readonly messages = new ChannelMessages(this);
  readonly whispers = new Whispers(this);
  readonly alerts = new SosAlerts(this);
  readonly location = new LocationSharing(this);

  readonly media = new MediaSession(this);
  readonly microphone = new Microphone(this);
  readonly floor = new FloorRequests(this);
  readonly floorEvents = new FloorEvents(this);
  readonly speakers = new RemoteSpeakers(this);
  readonly watches = new VoiceWatches(this);
  readonly tracing = new VoiceTracing(this);

  /** Its attempts to join are counted on from those before, so that traces tell them apart. */
  constructor(session: VoiceSession, attemptsBefore = 0) {
    this.session = session;
    this.lifecycle = new VoiceLifecycle(attemptsBefore);
  }

  /** A subscription or a function: it is ended with the stay. */
  add(thing: TeardownLogic): void {
    this.things.add(thing);
  }

  /** The session stands no longer. The microphone may stay open for the next one. */
  breakOff({ keepsMicrophone = false } = {}): void {
    this.state.currentRoom = null;
    this.lifecycle.abandon();
    this.media.closeChannelMediaState(!keepsMicrophone);
  }

  /** The person is off the channel. Whatever is still under way finds that it is not wanted, and reaches nobody. */
  end(): void {
    const { events, state } = this;
    state.wantedRoom = null;
    this.microphone.stopRecord();
    this.breakOff();
    // Whoever keeps a list hears that it is empty.
    if (state.activeSos.length > 0) events.sosEnded.next([]);
    if (state.locations.length > 0) events.locations.next([]);
    events.rosterForgotten.next();
    this.things.unsubscribe();
  }
}
