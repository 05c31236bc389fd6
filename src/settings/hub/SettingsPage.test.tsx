// @vitest-environment jsdom
import '../../ui/texts/homeTexts.ts';
import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { createMemoryRouter, RouterProvider } from 'react-router';
import { afterEach, expect, it } from 'vitest';
import { AccountInTest } from '../../account/AccountInTest.fixture.ts';
import { serverConfig } from '../../account/contract/serverConfig.fixture.ts';
import { ModalHost } from '../../ui/layout/ModalHost.tsx';
import { SettingsPage } from './SettingsPage.tsx';

afterEach(cleanup);

const open = () =>
  render(<RouterProvider router={createMemoryRouter([{ path: '/', Component: SettingsPage }])} />);

it('has a row for whatever calls for help', async () => {
  const { store } = await AccountInTest.start();
  await store.setStringValue('customer_bootstrap_config_cached_at', new Date().toISOString());
  async function rowsWith(flags: object) {
    const config = JSON.stringify(serverConfig({ feature_flags: flags }));
    await store.setStringValue('customer_bootstrap_config', config);
    const page = open();
    const rows = ['Safety', 'Shake Sensitivity'].filter((title) => page.queryByText(title));
    page.unmount();
    return rows;
  }
  expect(await rowsWith({ sos: true })).toEqual(['Safety', 'Shake Sensitivity']);
  // A shake still asks for help in a chat.
  expect(await rowsWith({ sos: false })).toEqual(['Shake Sensitivity']);
  // Without a policy, nobody is kept from an SOS.
  expect(await rowsWith({})).toEqual(['Safety', 'Shake Sensitivity']);
});

it('says before a reset that what was chosen for prepared messages stays', async () => {
  await AccountInTest.start();
  open();
  render(<ModalHost />);
  fireEvent.click(screen.getByRole('button', { name: 'Reset' }));
  const whatStays = await screen.findByText(/^These stay as they are/);
  expect(whatStays.textContent).toContain('everything under Prepared Messages');
});
