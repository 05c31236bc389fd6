/*
 * Kills the page just after something was pressed, opens the app again in the same browser context
 * and checks that the deed either got through or is owned up to. The table of presses says how to
 * begin, what to press and what must hold; pressAll runs through it once for a given moment, with
 * two people made for that run. The order of the table matters: its entries share one session, the
 * sign-out comes near the end, and the first password needs somebody who is signed out. The page
 * is replaced after each kill, so nothing may hold on to the old one.
 */
import type { CDPSession, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { callOf } from '../server/calls/progress.ts';
import { colleagueAnswers, isRung } from '../server/calls/verbs.fixture.ts';
import { uploadOf } from '../server/chat/media/uploadsKept.ts';
import { messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { addPerson, personCalled } from '../server/organisation/people.ts';
import type { Person } from '../server/organisation/records.ts';
import { openAttachSheet, sendFile } from './attaching.ts';
import { clock, status } from './calling.ts';
import { doWith, openConversation, touchPhone, use } from './chatting.ts';
import { arriveAt, eventually, fill, openTab, press, sees, signIn, signOut, tab } from './steps.ts';
import { practice } from './support.ts';

const here = practice();

/** Up to when the phone leaves the page alone, once something was pressed. */
const moments = {
  'as it is pressed': async () => {},
  'as the request goes out': (page: Page, path: string) => page.waitForRequest(`**${path}`),
  'as the answer comes': (page: Page, path: string) => page.waitForResponse(`**${path}`),
} as const;

/** Somebody, and the colleague whom they write to and call. */
interface Two {
  readonly who: Person;
  readonly peer: Person;
}

interface Press {
  /** What it asks the server for. Null where nothing is pressed: then all moments are one. */
  readonly path: string | null;
  /** Up to the press. */
  begin?(page: Page, two: Two): Promise<unknown>;
  press(page: Page, two: Two): Promise<unknown>;
  /** What holds once the app was opened again, whatever had got through. */
  holds(page: Page, two: Two): Promise<unknown>;
}

const sent = ({ who, peer }: Two) => messagesOf(here.server, who.handle, { to: peer.handle });
const inTheChat = (page: Page, { peer }: Two) => openConversation(page, peer.name);
const isSaid = (page: Page, words: string | RegExp) => page.getByText(words).first().isVisible();

/** Either it arrived, or they read that it may not have. */
const arrivedOrSaid = (page: Page, words: string, hasArrived: () => boolean) =>
  eventually(async () => hasArrived() || (await isSaid(page, words))).toBe(true);

/**
 * Asks the server and not the page, since the page that made the call is dead by then.
 */
const peerIsOnACall = ({ peer }: Two) => callOf(here.server.organisation, peer) !== undefined;

/** Only the app can end it, and a busy machine takes its time to open that. */
async function peerIsFree(page: Page, two: Two): Promise<void> {
  await tab(page, 'Me').waitFor();
  await eventually(() => peerIsOnACall(two)).toBe(false);
}

const presses: Readonly<Record<string, Press>> = {
  'a file': {
    path: '/chat/send',
    begin: inTheChat,
    press: (page) =>
      sendFile(page, { name: 'plan.pdf', mimeType: 'application/pdf', buffer: Buffer.alloc(1000, 1) }),
    holds: (page, two) =>
      arrivedOrSaid(page, 'This may not have arrived: plan.pdf.', () => sent(two).some(uploadOf)),
  },
  'a message that is passed on': {
    path: '/chat/forward',
    // The words are those that pressAll has the colleague write before the first press.
    begin: async (page, two) => {
      await inTheChat(page, two);
      await doWith(page, 'The bridge is closed', 'Forward');
    },
    press: (page) => use(page.getByTestId('forward-to-branch')),
    // Compared by id, because the runs go on side by side and their people called Robin Vale may
    // write to the same branch.
    holds: (page, { who }) =>
      arrivedOrSaid(page, 'This may not have arrived: what you passed on.', () =>
        messagesOf(here.server, who.handle, 'branch').some(({ senderId }) => senderId === who.id),
      ),
  },
  'a report': {
    path: '/reports',
    begin: async (page) => {
      await openTab(page, 'Me');
      await press(page, 'Report a problem');
      await fill(page, { 'What happened': 'At the ford.' });
    },
    press: (page) => press(page, 'Send report'),
    holds: (page, { who }) =>
      arrivedOrSaid(page, 'This may not have arrived: your report.', () =>
        here.server.organisation.userReports.some(({ personId }) => personId === who.id),
      ),
  },
  'a live place': {
    path: '/chat/send',
    begin: async (page, two) => {
      await inTheChat(page, two);
      await openAttachSheet(page, 'location');
    },
    press: (page) => press(page, '15 minutes'),
    async holds(page) {
      const reports = () => here.server.requestsTo('/chat/live-location/moved').length;
      // Counted after the app was opened again, so what the killed page had reported does not pass
      // for a report of the new one.
      const before = reports();
      await eventually(
        async () => reports() > before || (await isSaid(page, /^Nobody follows where you are/)),
      ).toBe(true);
    },
  },
  'a call for help': {
    path: '/chat/send',
    begin: async (page, two) => {
      await inTheChat(page, two);
      await press(page, 'Ask for help');
    },
    press: (page) => page.getByTestId('ask-for-help-yes').click(),
    async holds(page, two) {
      await sees(page, 'Help is on its way');
      await press(page, 'Send it now');
      await page.getByTestId('sos-recording-ring').waitFor({ state: 'detached' });
      // Exactly one: none would mean that the call for help was lost, two that it was sent again
      // after the reopening.
      expect(sent(two).filter(({ content }) => content.kind === 'sos')).toHaveLength(1);
    },
  },
  'a call': {
    path: '/calls/start',
    begin: async (page, two) => {
      await inTheChat(page, two);
      await page.getByTestId('chat-call').click();
    },
    // Looked for inside the dialog, so that no other button of that name on the page is taken.
    press: (page) => page.getByRole('dialog').getByRole('button', { name: 'Call' }).click(),
    holds: peerIsFree,
  },
  'the end of a call': {
    path: '/calls/*/end',
    begin: isOnACall,
    press: (page) => press(page, 'End'),
    holds: peerIsFree,
  },
  'nothing, in a call': {
    path: null,
    begin: isOnACall,
    press: async () => {},
    async holds(page, two) {
      await sees(page, `Your call with ${two.peer.name} broke off.`);
      // Not polled: once the page says that the call broke off, the server must have ended it.
      expect(peerIsOnACall(two)).toBe(false);
    },
  },
  'a "yes" to an invitation': {
    path: '/channel-invites/*/accept',
    begin: async (page, { who, peer }) => {
      // Channel 11 is the one to which pressAll has added both of them.
      asksOnto(here.server, peer.handle, who.handle, '11');
      await sees(page, 'is asking you to join');
    },
    press: (page) => press(page, 'Join'),
    // toContain compares by identity, so the room has to hold the very record that was made for
    // this run.
    holds: (_page, { who }) =>
      eventually(() =>
        [...here.server.signaling.roomFor('11').members.values()].map(({ person }) => person),
      ).toContain(who),
  },
  'a sign-out': {
    path: '/auth/logout',
    press: signOut,
    async holds(page, { who }) {
      await page.getByLabel('Password', { exact: true }).waitFor();
      // The sign-in page alone is not enough; the server must have dropped the session too, even
      // if the request died with the page.
      await eventually(() =>
        here.server.organisation.sessions.some(({ personId }) => personId === who.id),
      ).toBe(false);
    },
  },
  'a first password': {
    path: '/auth/password',
    begin: async (page, { who }) => {
      // Set on the server before the sign-in, so that it leads to the form for a new password.
      who.mustChangePassword = true;
      await signIn(page, who.handle);
      await fill(page, { 'New password': 'bluemountain', 'The new password again': 'bluemountain' });
    },
    press: (page) => press(page, 'Save password'),
    // Where the answer was heard, they go on as they are.
    holds: (page) =>
      page.getByText('Your new password may have been saved.').or(tab(page, 'Me')).first().waitFor(),
  },
};

/**
 * Written as a function declaration, so the table above can name it before this point is reached.
 * It ends with a call that was answered and whose clock runs.
 */
async function isOnACall(page: Page, two: Two): Promise<void> {
  await inTheChat(page, two);
  await page.getByTestId('chat-call').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Call' }).click();
  // The colleague can only answer what rings, and the press returns before the server has rung
  // them.
  await eventually(() => isRung(here.server, two.peer.handle)).toBe(true);
  colleagueAnswers(here.server, two.peer.handle);
  await status(page, clock);
}

/** One after the other, always by the same two. */
async function pressAll(moment: keyof typeof moments): Promise<void> {
  const { server } = here;
  const { organisation } = server;
  // The new people get Amara's code and password, so the ordinary signIn also works for them.
  const { panelCode, password } = personCalled(organisation, 'amara');
  const add = (name: string) => addPerson(organisation, name, { panelCode, password });
  // The moment is part of the colleague's name, which keeps the colleagues of the three runs apart
  // where they are looked up by name.
  const two: Two = { who: add('Robin Vale'), peer: add(`Alex ${moment}`) };
  for (const { id, members } of organisation.channels) if (id === '11') members.push(two.who.id, two.peer.id);
  // Opens a conversation between the two and leaves the message that is passed on later.
  writes(server, two.peer.handle, { to: two.who.handle }, 'The bridge is closed');

  let page = await here.newWindow({
    ...touchPhone,
    permissions: ['microphone', 'geolocation'],
    geolocation: { latitude: 47, longitude: 11 },
  });
  await arriveAt(page, server);
  await signIn(page, two.who.handle);
  for (const one of Object.values(presses)) {
    // With no request there is nothing to wait for, so the three runs would do the same. Only the
    // first does it.
    if (one.path === null && moment !== 'as it is pressed') continue;
    await one.begin?.(page, two);
    // Opened before the press, so that nothing but the kill itself is left to do when the moment
    // comes.
    const tools = await page.context().newCDPSession(page);
    const time = moments[moment](page, one.path ?? '');
    await one.press(page, two);
    await time;
    page = await killAndOpenAgain(page, tools);
    await one.holds(page, two);
  }
}

/** Its process ends at once, and no code of the page runs any more. */
async function killAndOpenAgain(page: Page, tools: CDPSession): Promise<Page> {
  const killed = page.waitForEvent('crash');
  // The answer is neither awaited nor missed: a crashed page may never give one, and a rejection
  // must not fail the test.
  void tools.send('Page.crash').catch(() => {});
  await killed;
  // A page of the same context keeps cookies and storage, as an app does that is opened again. It
  // is made before the dead one is closed, so the context is never without a page.
  const another = await page.context().newPage();
  await page.close();
  await another.goto(here.server.origin);
  return another;
}

it('nothing that was pressed is lost without a word, or happens twice, when the phone kills the page', async () => {
  // The runs go side by side, each with its own two people and its own window, within one limit of
  // ten minutes.
  await Promise.all(
    (['as it is pressed', 'as the request goes out', 'as the answer comes'] as const).map(pressAll),
  );
}, 600_000);
