// @vitest-environment jsdom
import { BehaviorSubject, of } from 'rxjs';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import type { ChannelLink } from '../channel/bloc/nextChannelLink.ts';
import { appLifecycle } from '../host/appLifecycle.ts';
import { HotkeySetting } from '../settings/keys/HotkeySetting.ts';
import { SettingsController } from '../settings/SettingsController.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { aKeyIsRefused } from '../talk/aKeyIsRefused.ts';
import { dismissAllModals, showDialog } from '../ui/layout/modals.ts';
import { talkKey } from './chosenKeys.ts';
import { HardwareKeys } from './HardwareKeys.ts';
import { HotkeyController } from './HotkeyController.ts';
import { HotkeysOnThePhone } from './HotkeysOnThePhone.ts';
import { SosHotkey } from './SosHotkey.ts';
import { VolumeKeysControl } from './VolumeKeysControl.ts';

/**
 * Hoisted, because the mock below is moved above the imports and needs the object by then. The
 * tests change its field to play the phone instead of the browser.
 */
const host = vi.hoisted(() => ({ inAndroidHost: false }));
vi.mock('../host/inAndroidHost.ts', () => host);

/**
 * The stored code to which F8 on a keyboard answers.
 */
const keyF8 = 138;

let store: SharedPrefsStorageService;
let hotkeys: HotkeyController;
let heard: string[];
/**
 * With heard, these stand for the world around the controller. They are handed over as functions
 * and subjects, so a test can change them after the controller was made.
 */
let isTalkPageOpen: boolean;
let channelLink: BehaviorSubject<ChannelLink>;
let pressedElsewhere: BehaviorSubject<boolean>;
/** Someone's finger is on the talk button. */
let isTaken: boolean;

async function choose(code: number, isEnabled = true): Promise<void> {
  await store.setBoolValue('hotkey_enabled', isEnabled);
  await store.setIntValue('hotkey_code', code);
}

beforeEach(async () => {
  vi.spyOn(console, 'debug').mockReturnValue();
  // The paragraph is a place where nothing claims the space bar; the fields and the button each
  // have a use of their own for it.
  document.body.innerHTML = '<p>Dock</p><input><textarea></textarea><button>Raise hand</button>';
  heard = [];
  isTalkPageOpen = true;
  isTaken = false;
  channelLink = new BehaviorSubject<ChannelLink>('onTheChannel');
  pressedElsewhere = new BehaviorSubject(false);
  store = await memoryPrefs();
  // Everything is allowed there.
  await store.setStringValue('active_server_id', 'local_mock');
  await store.setStringValue('room_name', 'harbour');
  // On the phone this code is the volume-down key; in a browser the space bar stands for it.
  await choose(25);
  // Made but not opened yet, so that a test can first choose between browser and phone.
  hotkeys = new HotkeyController({
    store,
    session: {
      channelLink,
      pressedElsewhere,
      startRecord(source) {
        heard.push(`start ${source}`);
        // True is a talk that runs. When somebody else has the channel it stays false, and the
        // controller can tell that its start came to nothing.
        pressedElsewhere.next(!isTaken);
      },
      stopRecord(source, how) {
        heard.push(`stop ${source}${how?.byItself ? ' by itself' : ''}`);
        pressedElsewhere.next(false);
        return false;
      },
    },
    channels: of(null),
    isTalkPageOpen: () => isTalkPageOpen,
  });
});
afterEach(() => {
  // Closed first, while the mocks still stand. The app's lifecycle is shared by all tests, so a
  // 'hidden' left behind would reach the next one.
  hotkeys.close();
  dismissAllModals();
  appLifecycle.next('resumed');
  host.inAndroidHost = false;
  vi.restoreAllMocks();
});

const once = ['start hardware', 'stop hardware'];
/**
 * A talk that something other than the key has ended. Comparing whole lists also shows that
 * nothing was started or stopped twice.
 */
const cutOff = ['start hardware', 'stop hardware by itself'];

/** Gives whether the browser still does with the key what it does by itself. */
function key(type: 'keydown' | 'keyup', code = 'Space', more: KeyboardEventInit = {}, on = 'p'): boolean {
  // Without cancelable, dispatchEvent would give true even after preventDefault, and no test could
  // see that a key was taken.
  const event = new KeyboardEvent(type, { code, bubbles: true, cancelable: true, ...more });
  return document.querySelector(on)?.dispatchEvent(event) ?? expect.fail(`There is no ${on}.`);
}

/** Gives what presses a key at a given time. */
function withAClock() {
  // An event's time can't be set when it is made, so the getter is replaced. The time stays until
  // the next press, also for events sent in between.
  const clock = vi.spyOn(Event.prototype, 'timeStamp', 'get');
  return (time: number, ...press: Parameters<typeof key>) => {
    clock.mockReturnValue(time);
    return key(...press);
  };
}

const click = new PointerEvent('pointerdown', { width: 1, pressure: 0.5 });

function focusAfter(step: Event): void {
  // What happened last before the focus moved decides whether the button was reached by keyboard.
  // The blur is needed because focusing a button that has the focus already fires nothing.
  window.dispatchEvent(step);
  const button = document.querySelector('button');
  button?.blur();
  button?.focus();
}

describe('with a keyboard', () => {
  beforeEach(() => hotkeys.open());

  it('talks for as long as the space bar is down, and scrolls nothing', () => {
    expect(key('keydown')).toBe(false);
    // A repeat starts no second talk, but it has to be taken too, or the page would scroll while
    // the person speaks.
    expect(key('keydown', 'Space', { repeat: true })).toBe(false);
    expect(heard).toEqual(['start hardware']);
    // A button that has the focus by now is not pressed.
    expect(key('keydown', 'Space', { repeat: true }, 'button')).toBe(false);
    // Browsers click a focused button when the space bar comes up, so the end of the press is
    // taken as well.
    expect(key('keyup', 'Space', {}, 'button')).toBe(false);
    expect(heard).toEqual(once);
  });

  it('stops with the end of Command: macOS tells of no key that comes up beside it', () => {
    // No talk runs yet, so this one must leave no trace in what was heard.
    key('keyup', 'MetaLeft', { key: 'Meta' });
    key('keydown');
    key('keyup', 'MetaLeft', { key: 'Meta' });
    expect(heard).toEqual(once);
  });

  it.each<[string, () => unknown]>([
    ['looks at another window', () => window.dispatchEvent(new Event('blur'))],
    ['hides the page', () => appLifecycle.next('hidden')],
    ['is no longer on the channel', () => channelLink.next('notOnAChannel')],
    ['signs in anew', () => hotkeys.close()],
  ])('stops once, by itself, when the person %s', (_what, leave) => {
    key('keydown');
    leave();
    // The finger is still on the key after the talk was cut off: neither the repeat nor the
    // release may start or stop anything more.
    key('keydown', 'Space', { repeat: true });
    key('keyup');
    expect(heard).toEqual(cutOff);
  });

  it.each<[string, () => unknown, string]>([
    ['types', () => {}, 'input'],
    ['presses a button', () => {}, 'button'],
    ['answers a question', () => void showDialog(() => null), 'p'],
    ['reads another page', () => (isTalkPageOpen = false), 'p'],
    ['is on no channel', () => channelLink.next('notOnAChannel'), 'p'],
    [
      'has lost the channel from their list',
      () => store.setStringValue('customer_channel_cache', '{"policy_revision":2,"channels":[]}'),
      'p',
    ],
    ['wants no talk key', () => choose(25, false), 'p'],
  ])('leaves the space bar to whoever %s', async (_what, prepare, where) => {
    // Awaited, since one of the cases writes to the store.
    await prepare();
    expect([key('keydown', 'Space', {}, where), key('keyup', 'Space', {}, where)]).toEqual([true, true]);
    expect(heard).toEqual([]);
  });

  it('leaves the space bar to a button that was reached with the keyboard, not to one that was clicked', () => {
    const pressed = (how: Event) => {
      heard = [];
      focusAfter(how);
      key('keydown', 'Space', {}, 'button');
      key('keyup', 'Space', {}, 'button');
      return heard;
    };
    // The same button has the focus in all three cases; it is Tab that lets it keep the space bar,
    // not a click or Escape.
    expect(pressed(click)).toEqual(once);
    // As where a menu closes and gives the focus back.
    expect(pressed(new KeyboardEvent('keydown', { code: 'Escape' }))).toEqual(once);
    expect(pressed(new KeyboardEvent('keydown', { code: 'Tab' }))).toEqual([]);
  });

  it('leaves the space bar to the SOS key, too, where a button was clicked', async () => {
    // The talk key moves to F8, so that the space bar is free for the SOS key.
    await choose(keyF8);
    const openSOS = vi.fn();
    const calling = SosHotkey.listen({ store, isTalkPageOpen: () => true, openSOS });
    focusAfter(click);
    // The SOS key is not switched on yet, so the button still gets its press.
    expect(key('keydown', 'Space', {}, 'button')).toBe(true);
    await store.setBoolValue('sos_hotkey_enabled', true);
    await store.setIntValue('sos_hotkey_code', 25);
    expect(key('keydown', 'Space', {}, 'button')).toBe(false);
    expect(openSOS).toHaveBeenCalledOnce();
    calling.unsubscribe();
  });

  it('opens no microphone between the words of somebody who writes into no field', () => {
    const at = withAClock();
    at(1_000, 'keydown', 'KeyI', { shiftKey: true });
    // Comes 900 ms after a letter and is taken for a blank: the page doesn't scroll, and a press
    // of 10 ms opens no microphone.
    expect(at(1_900, 'keydown')).toBe(false);
    at(1_910, 'keyup');
    at(1_920, 'keydown');
    expect(heard).toEqual([]);
    // Whoever goes on holding it wants to talk.
    at(1_950, 'keydown', 'Space', { repeat: true });
    at(2_050, 'keydown', 'Space', { repeat: true });
    at(2_100, 'keyup');
    // Held from 1,920 to 2,100, the key did start a talk on one of its repeats, and its release
    // ended that talk in the usual way.
    expect([aKeyIsRefused.value, heard]).toEqual([false, once]);
    // That key was for something else: on a page that has gone since, or in another window.
    at(2_200, 'keydown', 'KeyI');
    isTalkPageOpen = false;
    // Goes down while the talk page is closed. Once the page is back, the repeat at 2,400 must not
    // open the microphone, but the talk button is told that the key is refused.
    at(2_300, 'keydown');
    isTalkPageOpen = true;
    at(2_400, 'keydown', 'Space', { repeat: true });
    expect([aKeyIsRefused.value, heard]).toEqual([true, once]);
    at(2_500, 'keyup');
    at(2_600, 'keydown');
    // The window loses the focus while the press is still undecided, so the hold that goes on
    // afterwards is refused instead of becoming a talk.
    window.dispatchEvent(new Event('blur'));
    at(2_700, 'keydown', 'Space', { repeat: true });
    expect([aKeyIsRefused.value, heard]).toEqual([true, once]);
    at(2_800, 'keyup');

    const talksAfter = (time: number, ...press: Parameters<typeof key>) => {
      heard = [];
      at(time, ...press);
      // Follows only 100 ms after the other key, which would hold the talk back if that key
      // counted as writing on the page.
      at(time + 100, 'keydown');
      // Soon brushed, beside the space bar.
      at(time + 200, 'keydown', 'KeyB');
      at(time + 300, 'keyup');
      return heard;
    };
    // Letters that went into a field, and those of a shortcut, don't count as writing on the page,
    // so the space bar talks at once.
    expect(talksAfter(4_000, 'keydown', 'KeyI', {}, 'input')).toEqual(once);
    expect(talksAfter(4_500, 'keydown', 'KeyC', { ctrlKey: true })).toEqual(once);
  });

  it('talks from an empty message, which begins with no blank, but not to somebody who goes on writing', () => {
    const at = withAClock();
    const field = document.querySelector('textarea') ?? expect.fail();
    /** Gives whether it was written, and what was heard. */
    const presses = (time: number, more: KeyboardEventInit = {}, on = 'textarea') => {
      heard = [];
      const isWritten = at(time, 'keydown', 'Space', { key: ' ', ...more }, on);
      at(time + 10, 'keyup', 'Space', {}, on);
      // True alone means that the blank was left to the field. False with a start and a stop means
      // a talk, and false alone that neither came of it.
      return [isWritten, ...heard];
    };
    expect(presses(1_000)).toEqual([false, ...once]);
    // What a dead key leaves, an input method, a shortcut.
    for (const more of [{ key: '~' }, { isComposing: true }, { ctrlKey: true }])
      expect(presses(1_100, more)).toEqual([true]);
    field.value = 'On my way';
    expect(presses(1_200)).toEqual([true]);

    // They have taken back all that they wrote.
    field.value = '';
    at(2_000, 'keydown', 'Backspace', { key: 'Backspace' }, 'textarea');
    // The field is empty again, but the Backspace was 900 ms ago: a short press neither writes a
    // blank nor talks.
    expect(presses(2_900)).toEqual([false]);
    at(2_950, 'keydown', 'Space', { key: ' ' }, 'textarea');
    at(2_990, 'keydown', 'Space', { key: ' ', repeat: true }, 'textarea');
    // Held for 150 ms, this one is a talk. It comes up outside the field, and that has to end it
    // all the same.
    at(3_100, 'keyup');
    expect(heard).toEqual(once);
    // Whoever has closed the chat, or sent their message, doesn't write any more.
    at(4_000, 'keydown', 'Escape', { key: 'Escape' }, 'textarea');
    // Escape was 100 ms ago and ended the writing, so there is no holding back as after a letter.
    // Enter does the same below, although a letter came just before it.
    expect(presses(4_100, {}, 'p')).toEqual([false, ...once]);
    at(5_000, 'keydown', 'KeyK', { key: 'k' }, 'textarea');
    at(5_100, 'keydown', 'Enter', { key: 'Enter' }, 'textarea');
    expect(presses(5_200)).toEqual([false, ...once]);

    isTalkPageOpen = false;
    // Even an empty field keeps its blank when the talk page isn't the one that is open.
    expect(presses(7_000)).toEqual([true]);
  });

  it('talks once the key is held under an announcement that came up by itself, which a tap only scrolls', () => {
    void showDialog(() => null, { opensByItself: true });
    // Put in by hand, so that there is an element inside a dialog to press on, and a button that
    // Tab can reach.
    document.body.insertAdjacentHTML('beforeend', '<div role="dialog"><button>Next</button></div>');
    focusAfter(new KeyboardEvent('keydown', { code: 'Tab' }));
    /** Gives whether the browser still scrolls or presses by it, and what was heard. */
    const holds = (on: string) => {
      heard = [];
      // A first press and its repeat. True and then false means that the tap was left to the
      // browser, and the hold was taken for the talk.
      const scrolls = [false, true].map((repeat) => key('keydown', 'Space', { repeat }, on));
      key('keyup', 'Space', {}, on);
      return [...scrolls, ...heard];
    };
    expect([key('keydown'), key('keyup'), heard]).toEqual([true, true, []]);
    expect(holds('p')).toEqual([true, false, ...once]);
    expect(holds('[role="dialog"]')).toEqual([true, false, ...once]);
    // A button reached with Tab keeps the space bar for as long as it is held, also inside the
    // announcement.
    expect(holds('[role="dialog"] button')).toEqual([true, true]);
    // They have asked for this one.
    void showDialog(() => null);
    expect(holds('[role="dialog"]')).toEqual([true, true]);
  });

  it('takes the key that was chosen, on every page and while somebody writes, but not out of a shortcut', async () => {
    await choose(keyF8);
    // Unlike the space bar, a key of the person's own choice doesn't depend on the page that is
    // open.
    isTalkPageOpen = false;
    key('keydown');
    key('keydown', 'F8', { ctrlKey: true });
    expect(heard).toEqual([]);
    key('keydown', 'F8', {}, 'input');
    key('keyup', 'F8');
    expect(heard).toEqual(once);
  });

  it('tells the talk button of a key that is held while somebody else speaks', () => {
    // The start is tried and comes to nothing, so the key counts as refused until it is let go.
    isTaken = true;
    key('keydown');
    expect(aKeyIsRefused.value).toBe(true);
    key('keyup');
    expect(aKeyIsRefused.value).toBe(false);
  });

  it('tells it of one whose talk is over, as where somebody else was quicker', () => {
    key('keydown');
    expect(aKeyIsRefused.value).toBe(false);
    // Ends the talk from outside while the key is still down. The release afterwards gives the one
    // stop that is expected.
    pressedElsewhere.next(false);
    expect(aKeyIsRefused.value).toBe(true);
    key('keyup');
    expect([aKeyIsRefused.value, heard]).toEqual([false, once]);
  });

  it('tells it also of one that went down in a dialog, which has gone since', () => {
    void showDialog(() => null);
    key('keydown');
    key('keydown', 'Space', { repeat: true });
    // While the dialog is there the key belongs to it, so there is nothing to refuse yet.
    expect(aKeyIsRefused.value).toBe(false);
    dismissAllModals();
    key('keydown', 'Space', { repeat: true });
    expect(aKeyIsRefused.value).toBe(true);
    key('keyup');
    expect([aKeyIsRefused.value, heard]).toEqual([false, []]);
    // The refusal lasted as long as that one press; a new one talks as usual.
    key('keydown');
    key('keyup');
    expect(heard).toEqual(once);
  });
});

it("talks by the phone's own key, which a dialog doesn't keep from being heard", () => {
  host.inAndroidHost = true;
  hotkeys.open();
  void showDialog(() => null);
  const volumeDown = { keyCode: 25, scanCode: 114, isDown: true, repeat: 0 };
  // Volume up is not the chosen key, so it passes unheard.
  HardwareKeys.events.next({ ...volumeDown, keyCode: 24 });
  expect(heard).toEqual([]);
  HardwareKeys.events.next(volumeDown);
  HardwareKeys.events.next({ ...volumeDown, repeat: 1 });
  HardwareKeys.events.next({ ...volumeDown, isDown: false });
  expect(heard).toEqual(once);
});

it('ends the talk of a key that went down while the app was away', () => {
  host.inAndroidHost = true;
  hotkeys.open();
  // The first event seen is already a repeat, so it starts nothing. The release is passed on
  // nevertheless, to end a talk that may have begun without this controller.
  HardwareKeys.events.next({ keyCode: 25, scanCode: 114, isDown: true, repeat: 3 });
  HardwareKeys.events.next({ keyCode: 25, scanCode: 114, isDown: false, repeat: 0 });
  expect(heard).toEqual(['stop hardware']);
});

it('closes it also when that key went down while the app was away', () => {
  host.inAndroidHost = true;
  hotkeys.open();
  // No key has been seen at all, yet a change of the talk key gives a stop, for the same reason as
  // above.
  talkKey.changes.next();
  expect(heard).toEqual(['stop hardware by itself']);
});

it('closes the microphone when the key that is held stops being the talk key', () => {
  host.inAndroidHost = true;
  hotkeys.open();
  // Both reach out to the phone, which isn't there in a test.
  vi.spyOn(VolumeKeysControl, 'apply').mockResolvedValue();
  vi.spyOn(HotkeysOnThePhone, 'remember').mockResolvedValue(true);
  HardwareKeys.events.next({ keyCode: 25, scanCode: 114, isDown: true, repeat: 0 });
  const changing = HotkeySetting.talk(new SettingsController(store)).setEnabled(false);
  // Checked before the change is awaited: the microphone has to close at once, not after the
  // setting has been stored.
  expect(heard).toEqual(cutOff);
  // Handed to the test runner, so that the writing is over before the clean-up begins.
  return changing;
});
