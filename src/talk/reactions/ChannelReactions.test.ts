/*
 * Feeds reactions into a ChannelReactions through a plain subject and reads what then rises, with
 * the sound replaced by a spy. The tuning state is a subject too, so a test can take the person
 * off the channel. The last test leaves all that aside and measures the paths of flightPath alone.
 */
import { BehaviorSubject } from 'rxjs';
import { expect, it, onTestFinished, vi } from 'vitest';
import { Participant } from '../../channel/records/Participant.ts';
import { SessionEvents } from '../../channel/session/SessionEvents.ts';
import { DirectoryNames } from '../../messages/DirectoryNames.ts';
import { AudioPlayerHelper } from '../../ui/sounds/AudioPlayerHelper.ts';
import type { TuningState } from '../tuning/TuningState.ts';
import { ChannelReactions } from './ChannelReactions.ts';
import { flightPath } from './flightPath.ts';

function onAChannel() {
  const cue = vi.spyOn(AudioPlayerHelper, 'playNotif').mockImplementation(() => {});
  const { reactions: heard } = new SessionEvents();
  const state = new BehaviorSubject<TuningState>({
    channels: [],
    isLoading: false,
    failure: null,
    selected: '',
    selectedId: '',
    link: 'onTheChannel',
  });
  // The session is a stand-alone pair of a subject and an empty send. Nothing is heard before
  // open() subscribes to it.
  const reactions = new ChannelReactions({ reactions: heard, sendReaction() {} }, { state });
  reactions.open();
  return { reactions, heard, state, cue };
}

it('lets the newest 18 rise, and none that it does not know', () => {
  const { reactions, heard, cue } = onAChannel();
  const { flights } = reactions.floating;
  // An unknown id is dropped before it reaches the controller, so it uses up no key: the first
  // "ok" below is still reaction-0.
  heard.next({ reaction: 'from-a-newer-app', name: 'Ada', socketId: 's' });
  expect([flights.value, cue.mock.calls]).toEqual([[], []]);

  // Each name differs, so the pause of 300 ms between two reactions of one person holds none of
  // them back.
  for (let count = 1; count <= 19; count++)
    heard.next({ reaction: 'ok', name: ` Ada ${count} `, socketId: 's' });
  const rising = flights.value;
  expect([rising.length, rising[0]?.from, rising.at(-1)?.from]).toEqual([18, 'Ada 2', 'Ada 19']);
  // The 19th pushed this one out already. Removing a key that is gone must keep the very same
  // array, so that nothing is drawn again.
  reactions.floating.remove('reaction-0');
  expect(flights.value).toBe(rising);
});

it('lets no program of one person fill the screen, and still shows the others', () => {
  const { reactions, heard, cue } = onAChannel();
  // All 100 come well within 300 ms, so only the first rises. Ada has a time of her own and is not
  // held back by his.
  for (let count = 1; count <= 100; count++) heard.next({ reaction: 'party', name: 'Jonas', socketId: 's' });
  heard.next({ reaction: 'ok', name: 'Ada', socketId: 's-ada' });
  expect(reactions.floating.flights.value.map(({ from }) => from)).toEqual(['Jonas', 'Ada']);
  expect(cue).toHaveBeenCalledTimes(2);
});

it('names whoever sent one as the directory does', () => {
  const names = DirectoryNames.instance;
  const ada = Participant.fromJson({ socket_id: 's-ada', user_id: 7 });
  names.metOnTheChannel(ada ? [ada] : []);
  names.rememberAll([{ id: 7, name: 'Ada Lovelace', handle: '', role: '' }]);
  // The directory is one instance for all tests; what it learns here would rename senders in the
  // others.
  onTestFinished(() => names.clear());
  const { reactions, heard } = onAChannel();
  heard.next({ reaction: 'ok', name: 'Control Room', socketId: 's-ada' });
  expect(reactions.floating.flights.value[0]?.from).toBe('Ada Lovelace');
});

it('has its tray only on a channel', () => {
  const { reactions, state } = onAChannel();
  reactions.toggleTray();
  expect(reactions.isTrayOpen.value).toBe(true);
  state.next({ ...state.value, link: 'notOnAChannel' });
  expect(reactions.isTrayOpen.value).toBe(false);
  reactions.toggleTray();
  expect(reactions.isTrayOpen.value).toBe(false);
});

it('spreads reactions that follow each other over the screen, and keeps them on it', () => {
  const paths = Array.from({ length: 18 }, (_, place) => flightPath(place + 1));
  const starts = paths.map((at) => at(0).x);
  // Starts lie between 0.18 and 0.82, so a spread above 0.4 takes up most of that range.
  expect(Math.max(...starts) - Math.min(...starts)).toBeGreaterThan(0.4);
  for (const at of paths) {
    expect([0, 0.5, 1].map((t) => at(t).opacity)).toEqual([0, 1, 0]);
    // The sideways sine peaks near t = 0.28 and 0.83. At worst a path is 0.32 + 0.11 * 0.5 = 0.375
    // from the middle.
    for (const t of [0.28, 0.83]) expect(Math.abs(at(t).x - 0.5)).toBeLessThan(0.38);
  }
});
