// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, onTestFinished, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AccountInTest, answerWith } from '../../account/AccountInTest.fixture.ts';
import { OngoingCall } from '../../calls/OngoingCall.ts';
import { CallState } from '../../calls/records/CallState.ts';
import styles from './ProfileSummary.module.css';
import { PublicProfilePage } from './PublicProfilePage.tsx';

// screen searches the whole document, so a page left mounted would lend its buttons to the next
// test.
afterEach(cleanup);

it('has its person written to and called by the name that the server gives', async () => {
  const chat = await AccountInTest.start();
  chat.answer = () => answerWith({ profile: { user_id: 3, display_name: 'Mei Tan' } });
  const ways = { onMessage: vi.fn(), onCall: vi.fn() };
  render(<PublicProfilePage userId={3} ways={ways} asDialog={false} close={() => {}} />);
  fireEvent.click(await screen.findByRole('button', { name: 'Message' }));
  // close does nothing here, so the page is still mounted after the click on Message and Call can
  // be clicked as well.
  fireEvent.click(screen.getByRole('button', { name: 'Call' }));
  expect([ways.onMessage, ways.onCall].map(({ mock }) => mock.lastCall)).toEqual([['Mei Tan'], ['Mei Tan']]);
  // The ongoing call is held by one shared instance, so it is set back to null when the test
  // finishes; otherwise later tests would find no Call button.
  const { current } = OngoingCall.instance;
  act(() => current.next(CallState.fromJson({ call_id: '7', status: 'answered' })));
  onTestFinished(() => current.next(null));
  expect(screen.queryByRole('button', { name: 'Call' })).toBeNull();
  expect(screen.queryByRole('button', { name: 'Back to your call' })).not.toBeNull();
});

// A restriction alone draws no box, a label draws just the label, and a bar on calls draws just
// the sentence. All three cards have restricted set to true, so the difference lies in what else
// is told.
it.each([
  [{}, []],
  [{ restricted_label: 'Suspended' }, ['Suspended']],
  [{ restricted_from: ['calls'] }, ['They cannot be called while this stands.']],
])('says of a restriction what the server tells of it: %j', async (told, words) => {
  const chat = await AccountInTest.start();
  const profile = { user_id: 3, display_name: 'Mei Tan', restricted: true, ...told };
  chat.answer = () => answerWith({ profile });
  const ways = { onMessage: vi.fn(), onCall: vi.fn() };
  render(<PublicProfilePage userId={3} ways={ways} asDialog={false} close={() => {}} />);
  // Waiting for Message makes sure that the card is drawn. Without it the first case, which
  // expects no box, would pass while the spinner is still there.
  await screen.findByRole('button', { name: 'Message' });
  const boxes = [...document.getElementsByClassName(styles.restriction ?? '')];
  expect(boxes.map(({ textContent }) => textContent)).toEqual(words);
});

it('offers no call to a guest, whom the server does not let anybody ring', async () => {
  const chat = await AccountInTest.start();
  chat.answer = () => answerWith({ profile: { user_id: 90, display_name: 'Noor', role: 'Guest' } });
  // onCall is given, so a missing Call button must come from the card and not from a callback that
  // was left out. Message is awaited first for the same reason as above.
  const ways = { onMessage: vi.fn(), onCall: vi.fn() };
  render(<PublicProfilePage userId={90} ways={ways} asDialog={false} close={() => {}} />);
  await screen.findByRole('button', { name: 'Message' });
  expect(screen.queryByRole('button', { name: 'Call' })).toBeNull();
});
