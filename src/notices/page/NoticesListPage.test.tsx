// @vitest-environment jsdom
import { render, screen } from '@testing-library/react';
import axios from 'axios';
import { MemoryRouter } from 'react-router';
import { it } from 'vitest';
import '../../ui/texts/homeTexts.ts';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { AccountEvent } from '../../account/profile/AccountEvent.ts';
import { shadeInTest } from '../../host/notifications/shadeInTest.fixture.ts';
import { UpdateClient } from '../../reporting/updates/UpdateClient.ts';
import { getIt } from '../../services.ts';
import { LocalStore } from '../../storage/database/LocalStore.ts';
import { memoryDatabase } from '../../storage/database/memoryDatabase.fixture.ts';
import { AccountEvents } from '../AccountEvents.ts';
import { NoticesListPage } from './NoticesListPage.tsx';

// The page words this failure in two places, one for an empty list and one above a filled list.
// This covers the second.
it('says that the notices could not be loaded, also where it has something else to show', async () => {
  const ada = await AccountInTest.start();
  const { store, visit } = ada;
  // Each request is refused with 429, so fetching can't bring any notices.
  ada.answer = () => ({ status: 429 });
  shadeInTest();
  getIt.lazySingleton(UpdateClient, () => new UpdateClient(axios, store));
  getIt.lazySingleton(LocalStore, () => new LocalStore(memoryDatabase));
  // One account event is enough to make the list non-empty. It has no kind, which gives it the
  // general title expected below.
  AccountEvents.of(visit).latest.next([AccountEvent.fromJson({ id: 4 })]);
  render(
    <MemoryRouter>
      <NoticesListPage />
    </MemoryRouter>,
  );
  // Waits for the entry first, which proves that the list is shown and not the note for an empty
  // page.
  await screen.findByText('Your account changed');
  await screen.findByText('New notices could not be loaded.');
});
