// @vitest-environment jsdom
import { act, render, screen } from '@testing-library/react';
import { it } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { LeavingTheChannelNotice } from './LeavingTheChannelNotice.tsx';

// The notice is rendered once and has to change by itself when a call for help comes in; `act`
// lets React draw that before the next look. `getByText` throws when it finds nothing, so each
// look is a check.
it('says who needs help on the channel before somebody answers a call', async () => {
  const { sosCalls } = aQuietChannel(await memoryPrefs());
  render(<LeavingTheChannelNotice channel="Harbour" compact={false} />);
  screen.getByText('Answering leaves Harbour');
  const call = { room: 'harbour', name: 'Mei', socketId: 'm', latitude: null, longitude: null };
  act(() => sosCalls.next([call]));
  screen.getByText('Mei needs help. Answering leaves Harbour');
});
