// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { createMemoryRouter, MemoryRouter, RouterProvider } from 'react-router';
import { afterEach, expect, it } from 'vitest';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { serverConfig } from '../../account/contract/serverConfig.fixture.ts';
import { ModalHost } from '../../ui/layout/ModalHost.tsx';
import { SettingsShakePage } from '../keys/SettingsShakePage.tsx';
import { SettingsPage } from './SettingsPage.tsx';

afterEach(cleanup);

/**
 * A router is needed around the page, and a fresh one for each opening keeps the cases apart.
 */
const open = () =>
  render(<RouterProvider router={createMemoryRouter([{ path: '/', Component: SettingsPage }])} />);

it('has a row for whatever calls for help', async () => {
  const { store } = await AccountInTest.start();
  await store.setStringValue('customer_bootstrap_config_cached_at', new Date().toISOString());
  // Stores a server config with the given flags, opens the page and returns the texts of the help
  // rows that it finds.
  async function rowsWith(flags: object) {
    const config = JSON.stringify(serverConfig({ feature_flags: flags }));
    await store.setStringValue('customer_bootstrap_config', config);
    const page = open();
    // A missing row becomes an empty list, which flatMap drops. The result follows the order asked
    // for here, not the order on the page.
    const rows = ['SOS timer', /^How hard to shake/].flatMap(
      (row) => page.queryByText(row)?.textContent ?? [],
    );
    // Queries search the whole body, so a page left standing would make the next lookup find two
    // rows.
    page.unmount();
    return rows;
  }
  const forAnSos = ['SOS timer', 'How hard to shake to send an SOS'];
  expect(await rowsWith({ sos: true })).toEqual(forAnSos);
  // With SOS off the timer's row goes, while the shake row stays under another title.
  expect(await rowsWith({ sos: false })).toEqual(['How hard to shake to ask for help in a chat']);
  render(<SettingsShakePage />, { wrapper: MemoryRouter });
  // The lookahead fails if SOS stands anywhere before the match, so the page itself must not
  // mention it either.
  expect(document.body.textContent).toMatch(/^(?!.*SOS).*ask for help in a chat/);
  cleanup();
  // Without a policy, nobody is kept from an SOS.
  expect(await rowsWith({})).toEqual(forAnSos);
});

it('says before a reset that what was chosen for prepared messages stays', async () => {
  await AccountInTest.start();
  open();
  // The question is drawn by this host, not by the page, so it has to be there as well.
  render(<ModalHost />);
  fireEvent.click(screen.getByRole('button', { name: 'Reset' }));
  const whatStays = await screen.findByText(/^These stay as they are/);
  expect(whatStays.textContent).toContain('everything under Prepared Messages');
});
