/*
 * Takes people without an account through the ways into the app: with an activation code, by
 * asking to join, and as a guest. The forms are filled in as a person would, while the manager's
 * or host's part is played by changing the practice server's records directly. Where the app has
 * to find something out by itself, the page's clock is moved instead of waiting. The guest test
 * also looks into what the browser has stored, because nothing of a visit may stay behind.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { endVisits } from '../server/account/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { arriveAt, eventually, fill, isIn, openTab, press, sees, signIn } from './steps.ts';
import { accountInForce, everythingKeptBy, secretsKeptBy } from './storedBy.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });

it('sets a password with the activation code, and signs in with it from then on', async () => {
  const page = await here.newWindow();
  await arriveAt(page, here.server);
  // Expects the form to be open already. After a refusal it stays open, so the next try only fills
  // it in again.
  const activate = async (page: Page, code: string) => {
    await fill(page, {
      'Activation code': code,
      'Your email': 'ines@people.example',
      'Choose a password': 'bluemountain',
    });
    await press(page, 'Set password and sign in');
  };
  await press(page, 'I have an activation code');
  await activate(page, 'SNOW-0000');
  await sees(page, 'That code does not work');
  // Typed in small letters although the code is given out in capitals, as in the record that is
  // set further down.
  await activate(page, 'snow-41820');
  await isIn(page, 'Inês Duarte');
  await sees(page, 'Your code worked');
  // On no team yet, she finds people all the same.
  await openTab(page, 'Users');
  await page.getByRole('tabpanel').getByText('Amara Okafor').waitFor();

  const another = await here.newWindow();
  await arriveAt(another, here.server);
  await signIn(another, 'ines@people.example', 'bluemountain');
  await isIn(another, 'Inês Duarte');

  // The code works, but the line breaks before anybody hears of it.
  personCalled(here.server.organisation, 'ines').activationCode = 'SNOW-41820';
  // Empties the log, so that the count at the end covers the third window only.
  here.server.requests.length = 0;
  const third = await here.newWindow();
  const line = await third.context().newCDPSession(third);
  // Paused at the response, the request has already been carried out by the server: the code is
  // used up, but the app never gets the answer.
  await line.send('Fetch.enable', {
    patterns: [{ urlPattern: '*/auth/activate', requestStage: 'Response' }],
  });
  // Only the first answer is broken off. Interception then ends, so that a second try comes
  // through.
  line.once('Fetch.requestPaused', ({ requestId }) => {
    void line.send('Fetch.failRequest', { requestId, errorReason: 'ConnectionReset' });
    void line.send('Fetch.disable');
  });
  await arriveAt(third, here.server);
  await press(third, 'I have an activation code');
  await activate(third, 'snow-41820');
  await isIn(third, 'Inês Duarte');
  // The button was pressed once, so the second request is the app's own. It is let in although the
  // first one had already used the code.
  expect(here.server.requestsTo('/auth/activate')).toHaveLength(2);
});

it('asks to join, waits, and is in as soon as the manager says yes', async () => {
  const page = await here.newWindow();
  await page.clock.install();
  here.server.requests.length = 0;
  await arriveAt(page, here.server);
  await press(page, 'Ask to join');
  await fill(page, {
    'Your name': 'Noor Aziz',
    'Your email': 'noor@home.example',
    'Choose a password': 'bluemountain',
  });
  await press(page, 'Send request');
  await sees(page, 'Checking by itself.');
  await page.reload();
  await sees(page, 'This phone is waiting for approval');
  // The address outlives the reload, but the password has to be typed again.
  expect(await page.getByLabel('Email', { exact: true }).inputValue()).toBe('noor@home.example');
  await signIn(page, 'noor@home.example', 'bluemountain');
  await sees(page, 'Checking by itself.');
  await page.clock.runFor(10_000);
  // Counted from the start of the test. Approval is given only after this one, so a check that
  // still met a no has been seen to leave the page waiting.
  await eventually(() => here.server.requestsTo('/auth/login').length).toBe(3);
  await sees(page, 'This phone is waiting for approval');
  personCalled(here.server.organisation, 'noor').approval = 'approved';
  // Nothing is pressed any more: the next check, at most ten seconds later, has to bring them in.
  await page.clock.runFor(10_000);
  await isIn(page, 'Noor Aziz');
});

it('visits as a guest until they leave, until the host or the clock ends it, or until the app closes', async () => {
  const visit = async (page: Page) => {
    await press(page, /^Visit Tarnfell as a guest/);
    await fill(page, { 'Your name': 'Noor' });
    await press(page, 'Start your visit');
    await isIn(page, 'Noor');
  };
  const page = await here.newWindow();
  await page.clock.install();
  await arriveAt(page, here.server);
  await visit(page);
  // Has to be read while the visit lasts, as the id is what their stored things are found by
  // afterwards.
  const guest = await accountInForce(page);
  const keptOfThem = async () => (await everythingKeptBy(page)).filter((one) => one.includes(guest.id));
  // Something must have been stored under the guest's id first, or finding nothing after they
  // leave would prove nothing.
  await eventually(async () => (await keptOfThem()).join()).toContain('channels/');
  await press(page, 'Leave');
  await page.getByRole('dialog').getByRole('button', { name: 'Leave' }).click();
  await sees(page, 'You have left your guest visit to Tarnfell.');
  // The secrets must be gone as soon as the farewell shows; the rest may take a moment and is
  // polled for.
  expect(await secretsKeptBy(page)).toEqual([]);
  await eventually(keptOfThem).toEqual([]);

  await visit(page);
  endVisits(here.server.organisation);
  await page.clock.runFor(15_000);
  await sees(page, 'Your guest visit to Tarnfell has ended.');

  await visit(page);
  // Else the server says that its own clock was not set.
  await page.context().setOffline(true);
  // Moves the page's clock only, past one hour. The server's clock stays where it was, and the app
  // cannot ask it anyway.
  await page.clock.fastForward('01:00:15');
  await page.clock.runFor(15_000);
  await sees(page, 'Your guest visit to Tarnfell has ended.');
  await page.context().setOffline(false);
  expect(await secretsKeptBy(page)).toEqual([]);

  const another = await here.newWindow();
  await arriveAt(another, here.server);
  await visit(another);
  // A reload stands for closing the app. A guest is not brought back but finds the sign-in form,
  // with no secret left.
  await another.reload();
  await another.getByLabel('Password', { exact: true }).waitFor();
  expect(await secretsKeptBy(another)).toEqual([]);
});
