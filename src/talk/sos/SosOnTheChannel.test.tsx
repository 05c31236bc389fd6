// @vitest-environment jsdom
import { act, cleanup, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { MapBloc } from '../../channel/bloc/MapBloc.ts';
import { nobodyHere, ParticipantsBloc } from '../../channel/bloc/ParticipantsBloc.ts';
import { noSocketRepository } from '../../channel/noSocketRepository.fixture.ts';
import { PttFloorControlState } from '../../channel/PttFloorControlState.ts';
import { SocketRepository } from '../../channel/SocketRepository.ts';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SosOnTheChannel } from './SosOnTheChannel.tsx';

// Vitest lifts this above the imports, so the banner gets the empty card and the tests need no
// map.
vi.mock('../../places/cards/PlaceMapCard.tsx', () => ({ PlaceMapCard: () => null }));
afterEach(() => {
  cleanup();
  // After the cleanup, so that nothing on the page still uses the services. The next test
  // registers its own.
  getIt.clear();
});

/**
 * The name serves as the socket id too, so a speaker can be given by name.
 */
const call = (name: string, latitude: number) => ({
  room: 'harbour',
  name,
  socketId: name,
  latitude,
  longitude: 7,
});

/**
 * Registers the services before rendering, as the component asks for them while it renders. The
 * sos object is handed over as it is, not copied again, so a test can change a field later and the
 * next render reads it.
 */
async function onAChannel() {
  const endTheOneElsewhere = vi.fn();
  const sos = { ...noSocketRepository.sos, isLeftElsewhere: false, endTheOneElsewhere };
  getIt.lazySingleton(SocketRepository, () => ({ ...noSocketRepository, sos }));
  getIt.lazySingleton(MapBloc, () => new MapBloc(noSocketRepository));
  const people = new ParticipantsBloc(noSocketRepository);
  getIt.lazySingleton(ParticipantsBloc, () => people);
  const { sosCalls, floor } = aQuietChannel(await memoryPrefs());
  render(<SosOnTheChannel />);
  return { sos, people, sosCalls, floor };
}

it('leads to whoever speaks of several who call for help, and else to the first', async () => {
  const { sosCalls, floor } = await onAChannel();
  const speaks = (holderSocketId: string | null) =>
    act(async () => floor.next({ ...PttFloorControlState.idle, holderSocketId }));
  await act(async () => sosCalls.next([call('Mei', 40), call('Diego', 50)]));
  // Jonas speaks but has not called for help, so the banner falls back to the first caller, as it
  // does when nobody speaks. The alert names both callers throughout.
  for (const [speaker, leadsTo] of [
    [null, 'Mei'],
    ['Diego', 'Diego'],
    ['Jonas', 'Mei'],
  ] as const) {
    await speaks(speaker);
    expect(screen.getByText(/^Position of/).textContent).toContain(leadsTo);
    expect(screen.getByRole('alert').textContent).toBe('Mei, Diego needs help');
  }
});

it('tells whoever hears the app once that nobody calls for help any more', async () => {
  const { sosCalls } = await onAChannel();
  const says = () => screen.getByRole('status').textContent;
  // The first reading is taken before any call: silence then must not be told as an end. Of the
  // three that follow, only the last has no call left, and the status is filled only then.
  const heard = [says()];
  for (const calls of [[call('Mei', 40), call('Diego', 50)], [call('Diego', 50)], []]) {
    await act(async () => sosCalls.next(calls));
    heard.push(says());
  }
  expect(heard).toEqual(['', '', '', 'The channel shows no SOS any more.']);
});

it('lets somebody end what a device of theirs has left behind, as soon as that has gone', async () => {
  const { sos, people, sosCalls } = await onAChannel();
  const end = () => screen.queryByRole('button', { name: 'End SOS' });
  await act(async () => sosCalls.next([call('Amara', 40)]));
  // The call belongs to another socket and nothing is left elsewhere, so the banner gets no way to
  // end it.
  expect(end()).toBeNull();
  sos.isLeftElsewhere = true;
  // The field above is a plain one, and changing it draws nothing. A new state of the participants
  // makes the component render and read it again.
  await act(async () => people.state.next({ ...nobodyHere }));
  end()?.click();
  expect(sos.endTheOneElsewhere).toHaveBeenCalledOnce();
});
