// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { BehaviorSubject } from 'rxjs';
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { nobodyHere, ParticipantsBloc } from '../channel/bloc/ParticipantsBloc.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { noSocketRepository } from '../channel/noSocketRepository.fixture.ts';
import { Participant } from '../channel/records/Participant.ts';
import { WhisperModel } from '../channel/records/WhisperModel.ts';
import { SocketRepository } from '../channel/SocketRepository.ts';
import { noSessionHooks } from '../channel/session/noSessionHooks.fixture.ts';
import { sessionHooks } from '../channel/session/SessionHooks.ts';
import { CustomerMembersService } from '../people/CustomerMembersService.ts';
import { getIt } from '../services.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { DrawnModals } from '../ui/layout/DrawnModals.tsx';
import { allModals, openModals } from '../ui/layout/modals.ts';
import { Pages } from '../ui/pages/Pages.ts';
import { IsInFront } from '../ui/pages/thisPage.ts';
import { AppNotifications } from '../ui/toasts/AppNotifications.ts';
import { ChannelNews } from './elements/ChannelNews.tsx';
import { PutSomebodyOnTheChannel } from './invite/PutSomebodyOnTheChannel.tsx';
import { ReconnectingDialog } from './reconnecting/ReconnectingDialog.tsx';
import { LifeOnTheChannels } from './tuning/LifeOnTheChannels.fixture.ts';
import { WhisperInPassing } from './WhisperInPassing.tsx';

let ada: LifeOnTheChannels;
/**
 * Moves the fake clock inside `act`, so that the redraws caused by timers and promises are done
 * before the next expectation.
 */
const pass = (seconds: number) => act(() => vi.advanceTimersByTimeAsync(seconds * 1000));

// The clock is faked before the session begins, so that timers set from then on obey `pass`.
beforeEach(async () => {
  vi.useFakeTimers();
  vi.spyOn(console, 'debug').mockReturnValue();
  ada = await LifeOnTheChannels.begin();
  getIt.lazySingleton(SharedPrefsStorageService, () => ada.store);
  render(<DrawnModals />);
});
// The screen goes first. The lists of modals are shared by the whole module graph and outlive a
// test, so they are emptied by hand; a sheet left in them would turn up in the next one.
afterEach(() => {
  cleanup();
  allModals.next([]);
  openModals.next([]);
  ada.end();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// The list stays open while the hands change under it: three names become two without another
// click, and an empty channel leaves no modal behind.
it('names in the open list whose hand is up now, and closes it with the last', async () => {
  const people = new ParticipantsBloc(ada.service.session);
  // The test pushes states straight into this bloc, so no messages from a channel are needed.
  getIt.lazySingleton(ParticipantsBloc, () => people);
  const raise = (...names: string[]) => {
    // User ids count from 1 in each call, so Ben takes over the 1 that Ada had; the socket id,
    // here the name, tells them apart.
    const participants = names.map((name, id) =>
      Participant.fromJson({ user_id: id + 1, name, hand_raised: true, socket_id: name }),
    );
    // `fromJson` can give null, which the list of participants must not hold.
    return act(async () =>
      people.state.next({ ...nobodyHere, participants: participants.filter((one) => one !== null) }),
    );
  };
  await raise('Ada', 'Cora', 'Dan');
  render(<ChannelNews />);
  fireEvent.click(screen.getByRole('button', { name: /Ada, Cora/ }));
  await pass(1);
  const listed = () => screen.getAllByRole('listitem').map((row) => row.textContent);
  expect(listed()).toEqual(['Ada', 'Cora', 'Dan']);
  await raise('Ben', 'Cora');
  expect(listed()).toEqual(['Ben', 'Cora']);
  await raise();
  expect(openModals.value).toEqual([]);
});

// A card is due only while the page is not in front. Leaving the page in the middle of a whisper
// must raise one as well, not just a whisper that begins later.
it('tells whoever whispers or is whispered to on another page, until it ends', async () => {
  const whisperingTo = new BehaviorSubject<string | null>(null);
  const whisperToMe = new BehaviorSubject<WhisperModel | null>(null);
  // `expect.fail` throws, so a record that cannot be read stops the test here, and the type loses
  // its null.
  const participants = [Participant.fromJson({ name: 'Ben', socket_id: 'ben' }) ?? expect.fail()];
  const session = { ...noSocketRepository, participants, whisperingTo, whisperToMe };
  getIt.lazySingleton(SocketRepository, () => session);
  sessionHooks.fill(noSessionHooks);
  // What `hostIsPresent` returns runs when the test ends, which undoes the host for the tests
  // after it.
  onTestFinished(AppNotifications.instance.hostIsPresent());
  const page = (isInFront: boolean) => (
    <IsInFront value={isInFront}>
      <WhisperInPassing />
    </IsInFront>
  );
  // Reads the messages from the service itself and not from the screen.
  const cards = () => AppNotifications.instance.showing.value.map(({ message }) => message);
  const { rerender } = render(page(true));
  await act(async () => whisperingTo.next('ben'));
  expect(cards()).toEqual([]);
  // Nothing but the page's place changes here: the whisper to Ben has been running since before.
  rerender(page(false));
  expect(cards()).toEqual(['You are whispering to Ben...']);
  await act(async () => whisperingTo.next(null));
  expect(cards()).toEqual([]);
  await act(async () => whisperToMe.next(WhisperModel.fromJson({ name: 'Ben' })));
  expect(cards()).toEqual(['Ben is whispering to you...']);
  await act(async () => whisperToMe.next(null));
  expect(cards()).toEqual([]);
});

it('asks nobody onto a channel other than the one that the open sheet names', async () => {
  // Without a directory the list fails, which is enough: only the sheet's title and its closing
  // count here.
  vi.spyOn(CustomerMembersService.prototype, 'fetch').mockResolvedValue(null);
  await ada.goTo('Harbour');
  await pass(2);
  // With Harbour closed, the session moves to Gate and the sheet opens there. Once Harbour is back
  // the session returns to it, the stored id no longer equals the sheet's, and the sheet closes
  // itself.
  ada.close('Harbour');
  await pass(3);
  expect(ada.where).toBe('Gate');
  void PutSomebodyOnTheChannel.open();
  await pass(1);
  screen.getByText('Ask somebody onto Gate');
  ada.reopen('Harbour');
  await pass(3);
  expect([ada.where, openModals.value]).toEqual(['Harbour', []]);
});

// Compares two losses of the network: one comes 0.55 s after the move to Harbour and stays unsaid,
// the other comes once Harbour has been reached.
it('speaks of a lost channel only to somebody who was on it', async () => {
  render(<ReconnectingDialog tuning={ada.tuning} />);
  const isSaid = () => openModals.value.length > 0;
  await ada.goTo('Harbour');
  await pass(0.55);
  ada.service.networkChanges({ to: 'none' });
  await pass(1);
  expect([ada.where, isSaid()]).toEqual(['reconnecting', false]);
  ada.service.networkChanges({ to: 'another' });
  await pass(5);
  expect(ada.where).toBe('Harbour');
  // Whoever writes beside the talk button may end their sentence.
  vi.spyOn(Pages, 'top', 'get').mockReturnValue('/ptt');
  // This input is fresh when the network goes, so the dialog is still held back 1 s after the loss
  // and is open after 4 s.
  document.dispatchEvent(new InputEvent('input'));
  ada.service.networkChanges({ to: 'none' });
  await pass(1);
  expect([ada.where, isSaid()]).toEqual(['reconnecting', false]);
  await pass(3);
  expect([ada.where, isSaid()]).toEqual(['reconnecting', true]);

  // Only the words change under a finger that rests on "SOS".
  const sos = screen.getByRole('button', { name: 'SOS' });
  // Looks the words up anew on each call, because they change while the dialog stays.
  const reason = () => screen.getByRole('status').textContent;
  expect(reason()).toBe('Reconnecting to your channel…');
  await act(async () => getIt.get(SocketBloc).voiceWay.next('blocked'));
  expect(reason()).toBe('This network lets no voice through yet.');
  // `toBe` compares the element itself: a button drawn anew would lose a press that began on the
  // old one.
  expect(screen.getByRole('button', { name: 'SOS' })).toBe(sos);
});
