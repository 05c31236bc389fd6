import { combineLatest, filter, fromEvent, merge, type Observable, Subscription } from 'rxjs';
import { AppPermissions } from '../account/rights/AppPermissions.ts';
import type { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { mayTalkHere } from '../channel/list/mayTalkHere.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { inAndroidHost } from '../host/inAndroidHost.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { aKeyIsRefused } from '../talk/aKeyIsRefused.ts';
import { openModals } from '../ui/layout/modals.ts';
import { ButtonHold, type ButtonHoldInputs } from '../voice/ButtonHold.ts';
import { type ChosenKey, sosKey, talkKey } from './chosenKeys.ts';
import { HardwareKeys } from './HardwareKeys.ts';
import {
  isABlankTooMany,
  isFreeForAHotkey,
  isOnTheDialogItself,
  isWrittenNowhere,
} from './isFreeForAHotkey.ts';
import { passByWhatWasClicked } from './passByWhatWasClicked.ts';

export interface HotkeyServices {
  readonly store: SharedPrefsStorageService;
  readonly session: Pick<SocketBloc, 'channelLink' | 'pressedElsewhere' | 'startRecord' | 'stopRecord'>;
  /** Tells when the channels, and with them the rights there, may have changed. */
  readonly channels: Observable<unknown>;
  /** On any other page the space bar scrolls, and must not open a microphone. */
  readonly isTalkPageOpen: () => boolean;
}

/** In milliseconds. Whoever writes seldom takes longer from one key to the next. */
const betweenKeys = 1_000;

/** Their last letter that went into no field, or their last key in a text field. */
interface Written {
  readonly into: HTMLTextAreaElement | null;
  readonly at: number;
}

const nothing: Written = { into: null, at: Number.NEGATIVE_INFINITY };
const textFieldOf = ({ target }: Event) => (target instanceof HTMLTextAreaElement ? target : null);

/** Hold a key and talk: one of the keyboard in a browser, one of the phone's own on a phone. */
export class HotkeyController {
  private readonly services: HotkeyServices;
  private readonly hold: ButtonHold;
  private readonly following = new Subscription();
  /** The keyboard's key that is down. */
  private held: string | null = null;
  private wrote = nothing;
  /** The latest key was taken for a tap, by which they write, or scroll an announcement. */
  private isATap = false;

  constructor(services: HotkeyServices) {
    this.services = services;
    this.hold = new ButtonHold(this.inputs, 'hardware_ptt');
  }

  open(): void {
    const { session, channels } = this.services;
    const isOutOfHearing = merge(
      fromEvent(window, 'blur'),
      appLifecycle.pipe(filter((state) => state !== 'resumed')),
    );
    for (const subscription of [
      combineLatest([session.channelLink, channels, AppPermissions.changes]).subscribe(() =>
        this.hold.take(this.inputs),
      ),
      session.pressedElsewhere.subscribe((isTalking) => this.hold.isOn && aKeyIsRefused.next(!isTalking)),
      // The key's coming up would go unheard.
      isOutOfHearing.subscribe(() => this.letGo()),
      talkKey.changes.subscribe(() => this.endItsTalk()),
      inAndroidHost ? this.followThePhone() : this.followTheKeyboard(),
    ]) {
      this.following.add(subscription);
    }
  }

  close(): void {
    this.following.unsubscribe();
    this.letGo();
  }

  private letGo(): void {
    this.held = null;
    this.isATap = false;
    this.hold.end();
    aKeyIsRefused.next(false);
  }

  /** Ends the key's talk, also one that it began while the app was away. */
  private endItsTalk(): void {
    const { isOn } = this.hold;
    this.letGo();
    if (!isOn) this.stop(true);
  }

  private followThePhone(): Subscription {
    return HardwareKeys.events.subscribe((event) => {
      if (!talkKey.isOnThePhone(this.services.store, event)) return;
      const { isOn } = this.hold;
      if (event.isDown && event.repeat === 0) {
        if (mayTalkHere(this.services.store)) this.hold.down('key', 'phone');
        // Whoever holds it may not be looking: they are told aloud.
        else this.start();
      }
      if (event.isDown) return;
      this.hold.up('key', 'phone');
      // It may have gone down while the app was away: the phone's service told of that.
      if (!isOn) this.stop(false);
    });
  }

  private followTheKeyboard(): Subscription {
    const first = (type: string) => fromEvent<KeyboardEvent>(window, type, { capture: true });
    const isTheSpaceBar = (key: ChosenKey) => key.onTheKeyboard(this.services.store) === 'Space';
    const following = merge(first('keydown'), first('keyup'))
      .pipe(filter(() => [talkKey, sosKey].some(isTheSpaceBar)))
      .subscribe(passByWhatWasClicked);
    following.add(fromEvent<KeyboardEvent>(window, 'keydown').subscribe((event) => this.keyDown(event)));
    // Whatever has the focus by now can't keep it from being heard.
    following.add(first('keyup').subscribe((event) => this.keyUp(event)));
    return following;
  }

  private keyDown(event: KeyboardEvent): void {
    const isStillDown = event.repeat && event.code === this.held;
    // A tap repeats nothing: whoever holds the key talks.
    const talksAfterAll = event.repeat && this.isATap;
    this.isATap = false;
    if (!isStillDown && !this.isForTalking(event)) {
      // Beside a key that is held, it was only brushed.
      if (!this.held) this.noteWhatIsWritten(event);
      return;
    }
    const scrolls = !event.repeat && openModals.value.length > 0;
    // Else it scrolls nothing, and presses nothing that has come up under it.
    if (!scrolls) event.preventDefault();
    if (isStillDown) return;
    this.isATap = scrolls || (!event.repeat && this.isBetweenWords(event));
    if (this.isATap) return;
    this.held = event.code;
    // It went down where it was for something else, as in a dialog that has gone since.
    if (event.repeat && !talksAfterAll) aKeyIsRefused.next(true);
    else this.hold.down('key', 'keyboard');
  }

  private noteWhatIsWritten(event: KeyboardEvent): void {
    const into = textFieldOf(event);
    // They have sent it, and may want to talk.
    if (into && event.key === 'Enter') this.wrote = nothing;
    else if (into || isWrittenNowhere(event)) this.wrote = { into, at: event.timeStamp };
  }

  /** Whoever opens a chat and types at once would be heard by everybody. So would whoever takes back all they wrote. */
  private isBetweenWords(event: KeyboardEvent): boolean {
    const { into, at } = this.wrote;
    const isSameField = (into ?? textFieldOf(event)) === textFieldOf(event);
    return event.code === 'Space' && isSameField && event.timeStamp - at < betweenKeys;
  }

  private keyUp(event: KeyboardEvent): void {
    // macOS tells of no key that comes up while Command is down.
    const mayBeUp = event.code === this.held || event.key === 'Meta';
    if (!this.held || !mayBeUp) return;
    event.preventDefault();
    this.held = null;
    this.hold.up('key', 'keyboard');
    aKeyIsRefused.next(false);
  }

  private isForTalking(event: KeyboardEvent): boolean {
    const { store, isTalkPageOpen } = this.services;
    if (event.code !== talkKey.onTheKeyboard(store)) return false;
    if (![isFreeForAHotkey, isABlankTooMany, isOnTheDialogItself].some((is) => is(event))) return false;
    // What nobody has asked for takes no key from anybody.
    if (openModals.value.some(({ options }) => !options.opensByItself)) return false;
    return (event.code !== 'Space' || isTalkPageOpen()) && this.inputs.enabled;
  }

  /** Whether they may talk just now, the session decides, and says it out loud if they may not. */
  private get inputs(): ButtonHoldInputs {
    const { store, session } = this.services;
    const link = session.channelLink.value;
    const isJoined = link === 'onTheChannel' || link === 'reconnecting';
    return {
      onPressStart: () => this.start(),
      onPressEnd: (byItself) => this.stop(byItself),
      enabled: isJoined && mayTalkHere(store),
      whisperedTo: false,
      blockedBySpeaker: false,
      externalActive: session.pressedElsewhere.value,
    };
  }

  private start(): void {
    const { session } = this.services;
    session.startRecord('hardware');
    aKeyIsRefused.next(!session.pressedElsewhere.value);
  }

  private stop(byItself: boolean): void {
    this.services.session.stopRecord('hardware', { byItself });
    aKeyIsRefused.next(false);
  }
}
