// @vitest-environment jsdom
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { aQuietChannel } from '../../channel/bloc/aQuietChannel.fixture.ts';
import { CustomerMembersService } from '../../people/CustomerMembersService.ts';
import { readMembersDirectory } from '../../people/MembersDirectory.ts';
import { ModalHost } from '../../ui/layout/ModalHost.tsx';
import { PutSomebodyOnTheChannel } from './PutSomebodyOnTheChannel.tsx';

afterEach(cleanup);

// An empty answer means that the server found nobody, null that the search failed. The words must
// follow the latest answer, also when one kind comes after the other.
it('says that there is no such person only where the server has said so', async () => {
  const { store } = await AccountInTest.start();
  aQuietChannel(store);
  const service = CustomerMembersService.prototype;
  const directory = { scopes: { branch: true }, branch: [{ id: 2, name: 'Ben' }] };
  vi.spyOn(service, 'fetch').mockResolvedValue(readMembersDirectory(directory));
  const find = vi.spyOn(service, 'findPeople');
  render(<ModalHost />);
  void PutSomebodyOnTheChannel.open();
  await screen.findByText('Ben');
  const says = async (answer: [] | null, words: string) => {
    find.mockResolvedValue(answer);
    // The failing round types "Mei " with a space at its end: React reports a change only where
    // the field's text differs from before.
    fireEvent.change(screen.getByRole('searchbox'), { target: { value: `Mei${answer ? '' : ' '}` } });
    // The clock is real here, so this waits out the pause before the server is asked.
    await act(() => vi.waitFor(() => expect(find).toHaveBeenCalled()));
    // Forgets the call but keeps the answer, so that the next round waits for a call of its own.
    find.mockClear();
    await screen.findByText(words);
  };
  await says([], 'Nobody matches "Mei".');
  await says(null, 'The search did not work. Try again.');
  await says([], 'Nobody matches "Mei".');
});
