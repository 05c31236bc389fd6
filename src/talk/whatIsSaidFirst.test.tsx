// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { useRef } from 'react';
import { afterEach, expect, it } from 'vitest';
import '../ui/texts/homeTexts.ts';
import { nobodyHere, ParticipantsBloc } from '../channel/bloc/ParticipantsBloc.ts';
import { noSocketRepository } from '../channel/noSocketRepository.fixture.ts';
import { getIt } from '../services.ts';
import { memoryPrefs } from '../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';
import { IsInFront } from '../ui/pages/thisPage.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import { RaiseHandButton } from './controls/RaiseHandButton.tsx';
import { EmergencyBanner } from './elements/EmergencyBanner.tsx';
import { PttFloorStatusPanel } from './elements/PttFloorStatusPanel.tsx';
import { ReactionTray } from './reactions/ReactionTray.tsx';
import { SosPage } from './sos/SosPage.tsx';
import { useLostFocus } from './useLostFocus.ts';

// The queries of screen search the whole body, and getByRole throws on two matches, so nothing may
// stay from an earlier test.
afterEach(cleanup);

it('announces of an SOS that can still be taken back how long that is possible, and how', () => {
  const page = (title: string, saysFirst?: string) => (
    <SosPage mark="5" title={title} hint="A long explanation." saysFirst={saysFirst}>
      <button type="button">Cancel SOS</button>
    </SosPage>
  );
  const { rerender } = render(page('Emergency Situation', '5 seconds'));
  expect(screen.getByRole('alert').textContent).toBe('Emergency Situation');
  // The focus lands on the page itself, whose name is the time left and whose description is the
  // way to cancel. The title comes through the alert instead.
  const focused = screen.getByRole('main', { name: '5 seconds', description: 'Cancel SOS' });
  expect(document.activeElement).toBe(focused);

  // The next page is about to say it.
  rerender(page('Speak Now'));
  // The getBy queries throw when nothing matches, so this line is a check of its own.
  screen.getByRole('heading', { name: 'Speak Now' });
  expect(screen.queryByRole('alert')).toBeNull();
});

it('announces how the channel stands, but neither a voice over itself nor its end, and not each time what to do then', () => {
  const floor = (line: string, isAVoice?: true) => (
    <PttFloorStatusPanel
      floor={{
        title: 'Channel',
        line,
        hint: 'Hold to talk.',
        look: 'blocked',
        ...(isAVoice && { isAVoice }),
      }}
    />
  );
  // This first line is only the starting point and is not recorded below.
  const { rerender } = render(floor('Connecting...'));
  const announced: string[] = [];
  const free = t('ptt.nobodySpeaking');
  // Each step depends on the one before. The first free line follows "Connecting..." and is
  // announced; the second follows Jonas and is not; the third follows "The floor is taken." and is
  // again. The last line follows Mei, so it stays silent too.
  for (const [line, isAVoice] of [
    [free],
    ['Mei is speaking...', true],
    ['Jonas is speaking...', true],
    [free],
    ['The floor is taken.'],
    [free],
    ['Mei is speaking...', true],
    [t('ptt.youHearNobody')],
  ] as const) {
    rerender(floor(line, isAVoice));
    const said = screen.getByRole('status');
    // An exact match, so the hint "Hold to talk." has to stand outside the status.
    expect(said.textContent).toBe(line);
    // The status role is live by itself, so an explicit aria-live is taken here as the sign that
    // the line is kept silent.
    if (!said.hasAttribute('aria-live')) announced.push(line);
  }
  expect(announced).toEqual([free, 'The floor is taken.', free]);
});

it('announces who needs help, and not each of their steps', () => {
  const call = { room: 'harbour', name: 'Mei', socketId: 's-mei', latitude: 54.6, longitude: -3.1 };
  render(<EmergencyBanner calls={[call]} />);
  // The latitude 54.6 is shown with five decimals. The pattern leaves open what else stands in the
  // same text.
  screen.getByText(/54\.60000/);
  // The exact text proves that the position is not part of the alert, so a new position would not
  // be read out.
  expect(screen.getByRole('alert').textContent).toBe('Mei needs help');
});

it('says of the button that raises a hand whether it is up', async () => {
  const store = await memoryPrefs();
  // The hand is looked up by this id: it has to equal the key in handStatus below, or the button
  // would stay unpressed.
  await store.setStringValue('socket_id', 's-me');
  const people = new ParticipantsBloc(noSocketRepository);
  // Both have to be registered before the button renders.
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  getIt.lazySingleton(ParticipantsBloc, () => people);
  render(<RaiseHandButton />);
  screen.getByRole('button', { name: 'Raise', pressed: false });
  // The new state comes from outside React, so act makes sure that it is drawn before the next
  // query.
  act(() => people.state.next({ ...nobodyHere, handStatus: new Map([['s-me', true]]) }));
  screen.getByRole('button', { name: 'Raise', pressed: true });
  people.close();
  // Takes the registrations away again, so that no later test gets this store or these people.
  getIt.clear();
});

it('leads whoever opens the reactions to the first of them, and back when they close', () => {
  const page = (isOpen: boolean) => (
    <>
      {isOpen && <ReactionTray onSend={() => {}} onClose={() => {}} />}
      <button type="button">React</button>
    </>
  );
  const { rerender } = render(page(false));
  const react = screen.getByRole('button', { name: 'React' });
  // Gives the tray something to lead back to when it closes.
  react.focus();
  rerender(page(true));
  // The tray stands before the React button in the document, so the first button is the tray's
  // own.
  expect(document.activeElement).toBe(screen.getAllByRole('button')[0]);
  rerender(page(false));
  expect(document.activeElement).toBe(react);
});

/**
 * A minimal host for the hook. The key makes React replace the button when isJoined changes, so a
 * focused "Join" disappears and leaves the focus on the body.
 */
function Talk({ isJoined }: { isJoined: boolean }) {
  const talk = useRef<HTMLDivElement>(null);
  useLostFocus(talk, isJoined);
  const what = isJoined ? 'Talk' : 'Join';
  return (
    <div ref={talk}>
      <button key={what} type="button">
        {what}
      </button>
    </div>
  );
}

it('gives the focus to the talk button when what had it has gone with an SOS or a call', () => {
  const page = (isInFront: boolean, isJoined = true) => (
    <IsInFront value={isInFront}>
      <input />
      <Talk isJoined={isJoined} />
    </IsInFront>
  );
  const { rerender } = render(page(true));
  // Nothing has covered the page yet, so the hook leaves the focus alone although the body has it.
  expect(document.activeElement).toBe(document.body);
  const field = screen.getByRole('textbox');
  field.focus();
  // Covers the page and uncovers it. The field still has the focus, so the hook must not take it
  // away.
  for (const isInFront of [false, true]) rerender(page(isInFront));
  expect(document.activeElement).toBe(field);
  field.blur();
  // A call has taken them off their channel, and its page still slides away.
  rerender(page(false, false));
  render(<button type="button">Hang up</button>);
  const hangUp = screen.getByText('Hang up');
  hangUp.focus();
  // The parent is the container of this second render. Its button stays the active element inside
  // an inert part, which the hook counts as lost.
  hangUp.parentElement?.toggleAttribute('inert');
  rerender(page(true, false));
  expect(document.activeElement?.textContent).toBe('Join');
  // Coming back unjoined left the hook still waiting, so when "Talk" replaces the focused "Join",
  // it moves the focus once more.
  rerender(page(true));
  expect(document.activeElement?.textContent).toBe('Talk');
});
