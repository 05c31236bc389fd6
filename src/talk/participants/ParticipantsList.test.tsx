// @vitest-environment jsdom

import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { sessionInTest } from '../../channel/session/SessionInTest.fixture.ts';
import { getIt } from '../../services.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ButtonHold } from '../../voice/ButtonHold.ts';
import { ParticipantsList } from './ParticipantsList.tsx';

// The screen goes before the services that it reads from, and each test registers its own.
afterEach(() => {
  cleanup();
  getIt.clear();
  vi.restoreAllMocks();
});

it('draws only the row that has news, and says nothing of a channel that was left', async () => {
  const { store, session, events } = await sessionInTest();
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  // Ties the bloc to the session's events, so that what the roster and the watches report below
  // reaches the screen.
  getIt.lazySingleton(ParticipantsBloc, () => new ParticipantsBloc({ ...noSocketRepository, ...events }));
  const { container } = render(<ParticipantsList />);
  session.stay.state.wantedRoom = 'harbour';
  act(() => {
    // U+3164 is a letter that shows as blank, so a name made of it must give way to "Someone".
    for (const name of ['Ada', 'Ben', '\u3164']) session.stay.roster.memberJoined({ socket_id: name, name });
  });
  expect(screen.getAllByRole('listitem').map(({ textContent }) => textContent)).toEqual([
    'Ada',
    'Ben',
    'Someone',
  ]);

  // Each face hands its press what it was drawn with.
  const drawn = vi.spyOn(ButtonHold.prototype, 'take');
  act(() => session.stay.watches.linkReportArrived({ socket_id: 'Ben', quality: 'poor' }));
  // Three faces are on the screen; a redraw of the whole list would have called `take` three
  // times.
  expect(drawn).toHaveBeenCalledOnce();

  act(() => session.joining.closeSocketForSwitch());
  // An empty list is drawn as an icon without words, so empty text proves that no name was left
  // behind.
  expect(container.textContent).toBe('');
});
