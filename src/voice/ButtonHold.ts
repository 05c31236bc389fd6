import { BehaviorSubject } from 'rxjs';
import { TheAnswerComesFirst } from '../ui/TheAnswerComesFirst.ts';
import { VoiceTrace } from './VoiceTrace.ts';

/** What a press does, and what stands in its way now. */
export interface ButtonHoldInputs {
  /** Run once when a press begins. */
  readonly onPressStart: () => void;
  /**
   * Run once when that press ends, however it ends. `byItself`: whoever pressed has not ended it. Gives true where they are
   * to be told how it ended.
   */
  readonly onPressEnd: (byItself: boolean) => unknown;
  /** For a press that nothing holds: whether it was meant to end what had ended by itself. They are told so. */
  readonly isMeantToEnd?: () => boolean;
  /** A press may begin. */
  readonly enabled: boolean;
  /** Somebody whispers to this person, or they do. That alone ends no press. */
  readonly whisperedTo: boolean;
  /** Somebody else speaks, and this person may not cut in. */
  readonly blockedBySpeaker: boolean;
  /** Somebody talks by a key or a headset. */
  readonly externalActive: boolean;
  /** What refused this person's talk last, or ended it. After a new one, a finger that is still down says nothing. */
  readonly cutOffBy?: object | null;
}

/**
 * `refused`: a finger rests on the button, and the person reads why they can't talk, or that they may press again.
 * `over`: their talk has been ended, and the finger is still down. `ended`: nothing is down any more, and they are told
 * for a while how it ended.
 */
export type PressLook = 'idle' | 'pressed' | 'refused' | 'over' | 'ended';

/** Whatever can hold the button down: a finger or the mouse by its number, a key, a screen reader. */
export type Holder = number | 'key' | 'screenReader';

/** A press without an end would keep the channel from everybody. */
const longestPress = 120_000;
const isSaidFor = 5_000;

/** Turns what happens to the talk button into presses, each with one start and one end. */
export class ButtonHold {
  readonly look = new BehaviorSubject<PressLook>('idle');

  private readonly what: string;
  private inputs: ButtonHoldInputs;
  /** Whatever holds it down, each with its kind. The press ends when the last of them lets go. */
  private readonly holders = new Map<Holder, string>();
  private limit: ReturnType<typeof setTimeout> | undefined;

  /** `what` is pressed, for the trace. */
  constructor(inputs: ButtonHoldInputs, what = 'ui_ptt') {
    this.inputs = inputs;
    this.what = what;
  }

  get isOn(): boolean {
    return this.look.value === 'pressed';
  }

  /** Whatever comes down now begins something. */
  get isAtRest(): boolean {
    return this.look.value === 'idle' || this.look.value === 'ended';
  }

  /** A press ends with its talk, and when nobody may begin one any more. */
  take(inputs: ButtonHoldInputs): void {
    const before = this.inputs;
    this.inputs = inputs;
    if (this.look.value === 'refused' && inputs.enabled && this.isByAClick) this.show('idle');
    // By now, they talk by a key or a headset.
    if (this.look.value === 'ended' && inputs.externalActive) this.show('idle');
    const isOver = inputs.cutOffBy && inputs.cutOffBy !== before.cutOffBy;
    if (this.isOn && (isOver || (mayTalk(before) && !mayTalk(inputs)))) this.cutOff();
  }

  /** `isFirst`: nothing else of its kind is down, and what seems to be has gone up unnoticed. */
  down(holder: Holder, kind: string, isFirst = false): void {
    const { enabled, blockedBySpeaker, externalActive } = this.inputs;
    VoiceTrace.event(`${this.what}.pointer_down`, {
      pointer: holder,
      kind,
      enabled,
      disable_audio_capture: true,
      blocked_by_speaker: blockedBySpeaker,
      external_active: externalActive,
    });
    if (holder === 'screenReader' && this.inputs.isMeantToEnd?.()) return;
    // A finger that still rests there after its own talk doesn't hold the next one.
    if (!this.isOn || this.isByAClick) this.holders.clear();
    for (const [other, itsKind] of this.holders) if (isFirst && itsKind === kind) this.holders.delete(other);
    this.holders.set(holder, kind);
    if (this.isOn) return;
    clearTimeout(this.limit);
    if (!enabled) {
      if (holder === 'screenReader') this.showForAWhile('refused');
      else this.show('refused');
      return;
    }
    TheAnswerComesFirst.press(() => {
      // The look goes first: it must not wait for anything that the press sets going.
      this.show('pressed');
      this.limit = setTimeout(() => this.cutOff(), longestPress);
      this.inputs.onPressStart();
    });
  }

  up(holder: Holder, kind: string, { isCancelled = false } = {}): void {
    VoiceTrace.event(`${this.what}.${isCancelled ? 'pointer_cancel' : 'pointer_up'}`, {
      pointer: holder,
      kind,
      press_active: this.isOn,
    });
    if (this.holders.delete(holder) && this.holders.size === 0) this.finish(false);
  }

  /** Also for when the release would go unnoticed: the button disappears, or its window loses the person. */
  end(): void {
    this.holders.clear();
    this.finish(true);
  }

  /** A screen reader's click holds nothing down that has to be let go of first. */
  private get isByAClick(): boolean {
    return this.holders.has('screenReader');
  }

  private cutOff(): void {
    this.finish(true);
    if (this.isByAClick) this.showForAWhile('ended');
    else this.show('over');
  }

  private showForAWhile(look: 'refused' | 'ended'): void {
    this.show(look);
    this.limit = setTimeout(() => this.show('idle'), isSaidFor);
  }

  private finish(byItself: boolean): void {
    const wasOn = this.isOn;
    clearTimeout(this.limit);
    this.show('idle');
    if (wasOn && this.inputs.onPressEnd(byItself) === true) this.showForAWhile('ended');
  }

  private show(look: PressLook): void {
    if (look !== this.look.value) this.look.next(look);
  }
}

const mayTalk = ({ enabled, whisperedTo }: ButtonHoldInputs): boolean => enabled || whisperedTo;
