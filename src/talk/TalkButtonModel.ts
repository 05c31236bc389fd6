/*
 * Turns what many streams and stores know about the channel into one TalkSituation, and from it
 * fills three subjects: the button, the floor and the words about the speaker's connection.
 * Between open and close, news from a stream has the situation read afresh, and only what differs
 * is passed on. Presses run the other way: start looks at the same situation before it asks the
 * session to record, and stop asks it to end.
 */
import { BehaviorSubject, combineLatest, type Observable, type Subscription } from 'rxjs';
import { ActiveRestrictionStore } from '../account/rights/ActiveRestriction.ts';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import type { ParticipantsBloc } from '../channel/bloc/ParticipantsBloc.ts';
import type { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { mayTalkHere } from '../channel/list/mayTalkHere.ts';
import type { PttFloorControlState } from '../channel/PttFloorControlState.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { callerOf, namesOfCallers } from '../messages/callerOf.ts';
import { DirectoryNames } from '../messages/DirectoryNames.ts';
import { whoNeedsHelp } from '../messages/whoNeedsHelp.ts';
import { LinkQuality, type LinkReading } from '../network/LinkWatch.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { AudioRouteController } from '../voice/AudioRouteController.ts';
import { voicesWaitForATouch } from '../voice/VoicePlayer.ts';
import { VoiceTrace } from '../voice/VoiceTrace.ts';
import { aKeyIsRefused } from './aKeyIsRefused.ts';
import type { SoundRecordingButtonProps } from './button/SoundRecordingButton.tsx';
import { PttFloorStatusViewModel } from './PttFloorStatusViewModel.ts';
import { type TalkButtonState, TalkSituation } from './TalkSituation.ts';
import { TuningState } from './tuning/TuningState.ts';

export interface TalkButtonModelServices {
  readonly store: SharedPrefsStorageService;
  /**
   * Awaited as a stream and read at once through value; what it emits goes unused, so its type may
   * stay unknown.
   */
  readonly tuning: { readonly state: Observable<unknown> & { readonly value: Pick<TuningState, 'link'> } };
  readonly session: Pick<
    SocketBloc,
    | 'changes'
    | 'floor'
    | 'sosCalls'
    | 'ownSos'
    | 'callersCutOff'
    | 'voiceWay'
    | 'isAlone'
    | 'pressedElsewhere'
    | 'startRecord'
    | 'stopRecord'
    | 'talk'
  >;
  /**
   * Stands for the speaker's connection only while this person's own talk is granted.
   */
  readonly myLink: BehaviorSubject<LinkReading>;
  readonly participants: Pick<ParticipantsBloc, 'state'>;
}

/** What the talk button shows and does, and who speaks. */
export class TalkButtonModel {
  /** Each changes only when something about it does, so that a press draws nothing else anew. */
  readonly button: BehaviorSubject<TalkButtonState>;
  readonly floor: BehaviorSubject<PttFloorStatusViewModel>;
  /**
   * Null until open has run, while the constructor fills the other two.
   */
  readonly speakersLink = new BehaviorSubject<string | null>(null);

  /** What a press does. */
  readonly press: Pick<
    SoundRecordingButtonProps,
    'onPressStart' | 'onPressEnd' | 'isMeantToEnd' | 'howItEnded'
  > = {
    onPressStart: () => this.start(),
    onPressEnd: (byItself) => this.stop(byItself),
    // The answer is taken before sayItHasEnded is called, since that call may change what the talk
    // says of itself.
    isMeantToEnd: () => {
      const { talk } = this.services.session;
      const isIt = talk.hasJustEndedByItself;
      if (isIt) talk.sayItHasEnded();
      return isIt;
    },
    howItEnded: () => this.services.session.talk.howItEnded,
  };

  private readonly services: TalkButtonModelServices;
  /**
   * A subject rather than a plain field, so that holding and letting go set off a new reckoning in
   * open.
   */
  private readonly isHeldInVain = new BehaviorSubject(false);
  private following: Subscription | undefined;

  /**
   * The services have to be set before the situation is read, as its getter takes everything from
   * them.
   */
  constructor(services: TalkButtonModelServices) {
    this.services = services;
    const now = this.situation;
    this.button = new BehaviorSubject(TalkSituation.button(now));
    this.floor = new BehaviorSubject(PttFloorStatusViewModel.fromFloor(now));
  }

  /**
   * Call it once before each close: a second call would replace the subscription, and close could
   * end only the later one. Nothing is reckoned until each source has emitted once; until then the
   * constructor's values stand.
   */
  open(): void {
    const { tuning, session, participants, myLink } = this.services;
    this.following = combineLatest([
      tuning.state,
      myLink,
      session.changes,
      session.pressedElsewhere,
      session.talk.over,
      participants.state,
      DirectoryNames.instance.changes,
      AppPermissions.changes,
      ActiveRestrictionStore.instance.current,
      voicesWaitForATouch,
      aKeyIsRefused,
      this.isHeldInVain,
    ]).subscribe(() => {
      // The emitted values are dropped. Reading afresh also brings in what isn't listed above by
      // name, such as floor, sosCalls and voiceWay.
      const now = this.situation;
      update(this.button, TalkSituation.button(now));
      update(this.floor, PttFloorStatusViewModel.fromFloor(now));
      const link = TalkSituation.speakersLink(now);
      // Text and null compare by value, so this needs no look at members as update does.
      if (link !== this.speakersLink.value) this.speakersLink.next(link);
    });
  }

  /**
   * Does nothing if open never ran. The subjects aren't completed and keep their last values.
   */
  close(): void {
    this.following?.unsubscribe();
  }

  /**
   * The rights are read at this moment, but the trace takes the rest from the button as last
   * drawn. Only isJoined and mayTalk hold a press back here: with both true and a whyNot of look
   * 'blocked', enabled is false and startRecord is asked all the same.
   */
  start(): void {
    const { isJoined, mayTalk } = this.situation;
    const { blockedBySpeaker, enabled } = this.button.value;
    const asked = { has_joined_channel: isJoined, can_transmit_ptt: mayTalk };
    VoiceTrace.event('ui_ptt.start_requested', {
      ...asked,
      blocked_by_remote_speaker: blockedBySpeaker,
      speak_permission: enabled,
    });
    if (isJoined && mayTalk) this.services.session.startRecord('ui');
    else VoiceTrace.event('ui_ptt.start_refused_by_screen', asked);
  }

  /** Whatever has changed meanwhile: a finger that is lifted ends what it began. */
  stop(byItself = false): boolean {
    // Read for the trace alone; neither value may keep a talk from ending.
    const { isJoined, mayTalk } = this.situation;
    VoiceTrace.event('ui_ptt.stop_requested', { has_joined_channel: isJoined, can_transmit_ptt: mayTalk });
    return this.services.session.stopRecord('ui', { byItself });
  }

  /** Whether something holds the button down that would have to press anew. */
  readonly heldInVain = (isHeld: boolean): void => this.isHeldInVain.next(isHeld);

  /**
   * Built anew at each access, so callers take it once and work on that copy.
   */
  private get situation(): TalkSituation {
    const { store, tuning, session, participants, myLink } = this.services;
    const { participants: members, micStatus } = participants.state.value;
    const told = session.floor.value;
    // Of a channel that is not back yet, nobody is heard, and it is unknown whether its floor is free.
    const isUnknown = tuning.state.value.link === 'reconnecting' && told.status !== 'denied';
    // A copy, so the session's own floor stays as it is. With the link 'reconnecting', 'granted'
    // becomes 'reconnecting' but the holder is kept, while 'denied' passes unchanged.
    const floor: PttFloorControlState = isUnknown ? { ...told, status: 'reconnecting' } : told;
    // Without the null check, a free floor whose holder is null would match a member who has no
    // socket id.
    const speaker = members.find(({ socketId }) => socketId !== null && socketId === floor.holderSocketId);
    // Gaps have fixed answers: a missing floor name goes in as empty text, only a mic entry of
    // exactly true counts as muted, and a quality that can't be read counts as 'good'.
    return {
      floor,
      speaker: DirectoryNames.instance.nameOver(floor.holderSocketId, floor.name ?? ''),
      isJoined: TuningState.isJoined(tuning.state.value),
      isConnecting: tuning.state.value.link === 'connecting',
      callForHelp: whoNeedsHelp(session.sosCalls.value),
      isInDistress: OwnSos.isOn(session.ownSos.value),
      callersCutOff: namesOfCallers(session.callersCutOff.map(callerOf)),
      mayTalk: mayTalkHere(store),
      isRestricted: ActiveRestrictionStore.instance.keepsFrom('talk'),
      whyNot: session.talk.whyNot(floor),
      isMuted: micStatus.get(store.getStringValue('socket_id') ?? '') === true,
      speakersLink:
        floor.local && floor.status === 'granted'
          ? myLink.value.quality
          : (LinkQuality.fromWire(speaker?.linkQuality ?? '') ?? 'good'),
      isPressedElsewhere: session.pressedElsewhere.value,
      cutOffBy: session.talk.over.value,
      isHeldInVain: this.isHeldInVain.value,
      isKeyRefused: aKeyIsRefused.value,
      voiceWay: session.voiceWay.value,
      isAlone: session.isAlone.value,
      isSilent: voicesWaitForATouch.value,
      isCut: AudioRouteController.instance.speakerOutputMuted,
    };
  }
}

/**
 * Compares one level deep: a member that is a new array or object counts as a change even with
 * equal contents. Members found only in the old value aren't looked at, so both need the same
 * keys.
 */
function update<T extends object>(subject: BehaviorSubject<T>, value: T): void {
  const before: Partial<T> = subject.value;
  const isSame = Object.entries(value).every(([key, one]) => Object.is(one, before[key as keyof T]));
  if (!isSame) subject.next(value);
}
