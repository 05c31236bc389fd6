/*
 * Runs the connection check of the sign-in page against addresses that answer and addresses that
 * do not, and compares its summary and its rows with what can be known from there. The first test
 * does so in a browser, which cannot try the voice relay; the second on a phone, whose simulated
 * host sets how the relay and the proxy behave. Routes put in the way of single requests produce
 * the refusals, the failures and the delays.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { arriveAt, eventually, fill, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const here = practice();

const sheet = (page: Page) => page.getByRole('dialog', { name: 'Can this phone reach the server?' });
/**
 * Times differ from run to run, so "answered in 0.3s" is read as "answered in …".
 */
const rowsOf = async (page: Page) =>
  (await sheet(page).getByRole('listitem').allInnerTexts()).map((row) => row.replace(/\d+\.\ds$/, '…'));

it('tells a server that answers from one that does not, and claims nothing that a browser cannot try', async () => {
  const page = await here.newWindow();
  await page.goto(here.server.origin);
  // Waits for the summary before it reads the rows, and for the sheet to be hidden before the next
  // address is typed.
  async function check(address: string, summary: string): Promise<string[]> {
    await fill(page, { 'Server URL': address });
    await press(page, 'Test the connection');
    await sheet(page).getByText(summary).waitFor();
    const rows = await rowsOf(page);
    await press(page, 'Close');
    await sheet(page).waitFor({ state: 'hidden' });
    return rows;
  }
  expect(await check('', 'Type the address your manager gave you')).toEqual([]);
  expect(await check('corvane.localhost:2', 'Nothing left this phone.')).toEqual([
    'The server details - nothing answered',
    'The sign-in service - nothing answered',
    'The voice relay - cannot be tried from here',
  ]);
  // A code that leads nowhere gives no server to try, so the list ends after this one row.
  expect(await check('NOWHERE', 'That panel code was not found.')).toEqual([
    'The panel code - led to no server',
  ]);
  // A refusal is an answer too.
  await page.route('**/v1/config', (route) => route.fulfill({ status: 404 }));
  // A code may stand behind the address of a server or alone. Both lead to the same three rows.
  for (const address of [`${here.server.origin}/ABC123`, 'LAKESIDE']) {
    expect(await check(address, 'The voice relay could not be tried')).toEqual([
      'The server details - answered in …',
      'The sign-in service - answered in …',
      'The voice relay - cannot be tried from here',
    ]);
  }
});

it('has a phone try the relay and name its proxy, after a sign-in that got no answer', async () => {
  const { page, host } = await here.newPhone();
  await arriveAt(page, here.server);
  // A wrong password is an answer from the server, so no test is offered. The button appears once
  // the login request is aborted.
  await signIn(page, 'amara', 'not-her-password');
  await sees(page, 'Wrong email or password');
  expect(await page.getByRole('button', { name: 'Test the connection' }).count()).toBe(0);
  await page.route('**/auth/login', (route) => route.abort());
  await press(page, 'Sign in');
  host.device.ports = 'timeout';
  await press(page, 'Test the connection');
  await sees(page, 'You can sign in from here, but talking will not work');
  expect(await rowsOf(page)).toEqual(
    expect.arrayContaining(['This phone goes out directly', 'The voice relay - took too long']),
  );

  host.device.ports = 'connected';
  host.device.proxy = { host: 'proxy.example', port: 3128, exclusions: [] };
  // Filled in by the promise below. The empty function is there because the compiler cannot see
  // that the promise runs its callback at once.
  let answer = () => {};
  const held = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // Holds the configuration back until answer() is called, so that the state in between can be
  // looked at.
  await page.route('**/v1/config', (route) => held.then(() => route.continue()));
  await press(page, 'Check again');
  await eventually(() => page.getByRole('button', { name: 'Check again' }).isDisabled()).toBe(true);
  // The rows of the previous check are gone while the new one runs, so old results cannot pass for
  // new ones.
  expect(await rowsOf(page)).toEqual([]);
  answer();
  await sees(page, 'Everything this app needs is reachable from here, through proxy.example:3128.');
});
