import { merge } from 'rxjs';
import type { AirKind } from '../../voice/AirKind.ts';
import { TheSoundComesFirst } from '../../voice/TheSoundComesFirst.ts';
import { PttFloorControlState } from '../PttFloorControlState.ts';
import { SessionPart } from '../session/SessionPart.ts';

let sessions = 0;

/** While somebody is heard or speaks, the app's own sounds and announcements wait. */
export class VoiceHolds extends SessionPart {
  /** The talk channel and a call hold at the same time, each for itself. */
  private readonly name = `voice#${++sessions}/`;

  /** Follows what the session tells. */
  start(): void {
    const { floorControl, whisperToMe, whisperingTo, sosStarted, sosEnded } = this.session.events;
    const { session } = this;
    session.add(floorControl.subscribe((floor) => this.hold('floor', airKindOfFloor(floor))));
    session.add(
      whisperToMe.subscribe((whisper) => this.hold('whisper-in', whisper ? 'voiceArriving' : null)),
    );
    session.add(
      whisperingTo.subscribe((target) => this.hold('whisper-out', target?.trim() ? 'microphoneOpen' : null)),
    );
    session.add(merge(floorControl, sosStarted, sosEnded).subscribe(() => this.holdForAlerts()));
    session.add(() => this.release());
  }

  /** From the moment this person calls for help, before the service has granted it. */
  holdForMySos(isOn: boolean): void {
    this.session.hooks.holdSpeech(`${this.name}sos-mine`, isOn ? 'microphoneOpen' : null);
  }

  private hold(what: 'floor' | 'whisper-in' | 'whisper-out', kind: AirKind | null): void {
    const name = `${this.name}${what}`;
    TheSoundComesFirst.instance.hold(name, kind !== null);
    this.session.hooks.holdSpeech(name, kind);
  }

  /** Nobody is heard during a break. An alert outlasts it, and is told of anew by nobody. */
  private holdForAlerts(): void {
    const { activeSos, currentFloorState } = this.state;
    const isHeard = activeSos.length > 0 && currentFloorState.status !== 'reconnecting';
    this.session.hooks.holdSpeech(`${this.name}sos`, isHeard ? 'sos' : null);
  }

  private release(): void {
    TheSoundComesFirst.instance.releaseEverythingFrom(this.name);
    this.session.hooks.releaseSpeech(this.name);
  }
}

function airKindOfFloor(floor: PttFloorControlState): AirKind | null {
  if (PttFloorControlState.isTheirTalk(floor)) return 'microphoneOpen';
  return PttFloorControlState.isTaken(floor) ? 'voiceArriving' : null;
}
