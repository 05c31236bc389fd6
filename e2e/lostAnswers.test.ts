/*
 * Drives the app in a browser while the practice server does what it is asked but keeps its answer
 * back, and checks that trying again leaves one result and not two. Each test spoils a path
 * through `loseTheAnswerOf` or `disturb` just before the press that uses it, so the next request
 * there is the one that suffers. What the page says is checked first, and then the records of the
 * server itself. All tests share the one server in `here`, and `comes` gives them a person who is
 * signed in.
 */
import type { BrowserContextOptions, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { blocks, messagesOf, writes } from '../server/chat/verbs.fixture.ts';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { personCalled } from '../server/organisation/people.ts';
import { openAttachSheet } from './attaching.ts';
import { doWith, message, openConversation, touchPhone, use } from './chatting.ts';
import { arriveAt, eventually, fill, openTab, press, sees, signIn, tab } from './steps.ts';
import { practice } from './support.ts';

const here = practice();

/** The server does it, and nobody hears of it. */
const loseTheAnswerOf = (path: string, times = 1) => here.server.disturb(path, { answers: 0, times });

/**
 * Opens a window like a touch phone and returns once the tab "Me" stands there, which is the sign
 * that signing in is done. The given options are spread last, so a test can add a position or
 * permissions, or replace what the phone sets.
 */
async function comes(handle: string, options: BrowserContextOptions = {}): Promise<Page> {
  const page = await here.newWindow({ ...touchPhone, ...options });
  await arriveAt(page, here.server);
  await signIn(page, handle);
  await tab(page, 'Me').waitFor();
  return page;
}

it('a message is passed on and a call for help is made once, however often they are tried', async () => {
  const { server } = here;
  writes(server, 'jonas', 'branch', 'The bridge is closed');
  const page = await comes('amara');
  await openConversation(page, 'Branch chat');

  loseTheAnswerOf('/chat/forward');
  const passOn = async () => {
    await doWith(page, 'The bridge is closed', 'Forward');
    await use(page.getByTestId('forward-to-team'));
  };
  // The disturbance lasts for one request. This first try therefore reaches the server without an
  // answer, and the second one below is answered.
  await passOn();
  await sees(page, 'No answer came. Try again: it will not arrive twice.');
  await passOn();
  await sees(page, /^Sent to/);
  // The conversation may hold other messages, so those that were passed on are counted. Two of
  // them would mean that the second try was taken for a new one.
  expect(messagesOf(server, 'amara', 'team').filter(({ forwardedFrom }) => forwardedFrom)).toHaveLength(1);

  loseTheAnswerOf('/chat/send');
  await press(page, 'SOS: Ask for help');
  await page.getByTestId('ask-for-help-yes').click();
  await sees(page, 'Perhaps nobody was told');
  await press(page, 'Try again');
  await sees(page, 'Help is on its way');
  // The server is asked and not the page, because the page could show one call while the server
  // had taken two.
  const calls = messagesOf(server, 'amara', 'branch').filter(({ content }) => content.kind === 'sos');
  expect(calls).toHaveLength(1);
});

it('where somebody is, and goes, arrives once, and so does a report of two lines', async () => {
  const { server } = here;
  const hut = { latitude: 47, longitude: 11.25 };
  // Counts the requests that have reached the server, also those whose answer was lost.
  const tries = () => server.requestsTo('/chat/send').length;
  const page = await comes('amara', { geolocation: hut, permissions: ['microphone', 'geolocation'] });
  await openConversation(page, 'Branch chat');
  for (const [button, kind, said] of [
    ['Send where I am', 'location', 'The server has not said whether that worked. Look again in a moment.'],
    ['15 minutes', 'live_location', 'No answer came. Try again: it will not arrive twice.'],
  ] as const) {
    // Counted anew in each round, because the round before has already sent to the same path. With
    // 3 requests before, the two presses must bring it to 5.
    const before = tries();
    loseTheAnswerOf('/chat/send');
    await openAttachSheet(page, 'location');
    await press(page, button);
    await sees(page, said);
    // No device finds itself twice at the same place.
    await page.context().setGeolocation({ ...hut, longitude: 11.2501 });
    await openAttachSheet(page, 'location');
    await press(page, button);
    // The warning of the first try has to go before the count means anything: it shows that the
    // second try was understood as having worked.
    await page.getByText(said).waitFor({ state: 'detached' });
    await eventually(tries).toBe(before + 2);
    const sent = messagesOf(server, 'amara', 'branch').filter(({ content }) => content.kind === kind);
    // Two requests and one message together are the proof. The count alone would also fit a second
    // press that sent nothing.
    expect(sent).toHaveLength(1);
  }
  await page.goBack();

  await openTab(page, 'Me');
  await press(page, 'Report a problem');
  await fill(page, { 'What happened': 'The map stays grey.\nAt the ford.' });
  loseTheAnswerOf('/reports');
  await press(page, 'Send report');
  // The app gets to this reference although the first answer was lost, so it must have asked again
  // by itself. No second press is made here.
  await sees(page, 'your report was sent (Ref R-1001)');
  expect(server.organisation.userReports).toHaveLength(1);
});

it('what is done twice is the same as done once, and nobody reads that it was not', async () => {
  const { server } = here;
  const { organisation } = server;
  const mei = personCalled(organisation, 'mei');
  // Mei is the one who blocks. Without this there would be no "Unblock Jonas Lindqvist" to press
  // further down.
  blocks(server, 'mei', 'jonas');
  writes(server, 'amara', 'branch', 'Ropes are in the van');
  const page = await comes('mei');
  await openConversation(page, 'Branch chat');
  loseTheAnswerOf('/chat/pin');
  await doWith(page, 'Ropes are in the van', 'Pin');
  await page.getByRole('button', { name: /^Pinned message/ }).waitFor();
  await message(page, 'Ropes are in the van').waitFor();
  await page.goBack();

  loseTheAnswerOf('/channel-invites/:id/accept');
  // The lost answer is arranged before the invitation comes, so that it is in place when "Join" is
  // pressed.
  asksOnto(server, 'amara', 'mei', '11');
  await press(page, 'Join');
  await sees(page, 'Nobody is speaking.');

  await openTab(page, 'Me');
  await press(page, 'Settings');
  await press(page, /^Privacy & Security/);
  loseTheAnswerOf('/chat/unblock');
  await press(page, 'Unblock Jonas Lindqvist');
  await sees(page, 'No blocked users');
  // The second try gets no answer either: then the server is asked how it stands.
  loseTheAnswerOf('/profile/avatar/privacy', 2);
  await press(page, /^Picture privacy/);
  await press(page, /^Nobody/);
  await page.getByRole('button', { name: /^Picture privacy\W+Nobody/ }).waitFor();
  // The page says "Nobody" and the record says `none`. Looking at the record shows that the page
  // is not merely repeating what was chosen.
  expect(mei.avatarPrivacy).toBe('none');
  expect(await page.getByText(/could not|couldn't/i).count()).toBe(0);
});

it('a guest who leaves gives their place back, also when the server is in trouble just then', async () => {
  const { server } = here;
  const page = await here.newWindow();
  await arriveAt(page, server);
  await press(page, /^Visit Tarnfell as a guest/);
  await fill(page, { 'Your name': 'Noor' });
  await press(page, 'Start your visit');
  await press(page, 'Leave');
  // Taken while the guest is still signed in, so their session is part of the number. If it is 4
  // here, it must come down to 3.
  const before = server.organisation.sessions.length;
  server.disturb('/auth/logout', { code: 'service_unavailable' });
  // The first "Leave" opens a dialog, and this one inside it confirms. The search is limited to
  // the dialog because both have the same name.
  await page.getByRole('dialog').getByRole('button', { name: 'Leave' }).click();
  await sees(page, 'You have left your guest visit to Tarnfell.');
  // The guest is told of having left while the first logout has failed. The session may go a
  // little later, so this waits for it.
  await eventually(() => server.organisation.sessions.length).toBe(before - 1);
});
