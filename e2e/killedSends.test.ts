/*
 * Hands killOver a list of things to send, with the way to each button, the request it causes and
 * what must hold after the page was killed. For most of them, either the server has what was sent
 * or the page says that it may not have arrived. The call for help is stricter and has to be there
 * exactly once. The checks poll through becomesTrue, since both the server and the notice may lag
 * behind the reopening.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { uploadOf } from '../server/chat/media/uploadsKept.ts';
import { messagesOf } from '../server/chat/verbs.fixture.ts';
import { readObject } from '../src/host/readers.ts';
import { openAttachSheet, sendFile } from './attaching.ts';
import { doWith, use } from './chatting.ts';
import { becomesTrue, inTheChat, killOver, type Two } from './killing.ts';
import { fill, openTab, press, sees } from './steps.ts';
import { practice } from './support.ts';

const here = practice();

const sent = ({ who, peer }: Two) => messagesOf(here.server, who.handle, { to: peer.handle });

/**
 * Tells what is visible now and does not wait, so that it can be asked again and again beside a
 * check of the server.
 */
const isSaid = (page: Page, words: RegExp) => page.getByText(words).first().isVisible();

/** Either it arrived, or they read that it may not have, perhaps beside what they have not read of yet. */
const arrivedOrSaid = (page: Page, what: string, hasArrived: () => boolean) =>
  becomesTrue(
    page,
    async () => hasArrived() || (await isSaid(page, new RegExp(`^This may not have arrived: .*${what}`))),
  );

/** Where they were, as colleagues were told. */
const placesTold = (two: Two) =>
  here.server
    .requestsTo('/chat/live-location/moved')
    .filter(({ body }) => sent(two).some(({ id }) => id === readObject(body)?.message_id)).length;

it(
  'nothing that was sent is lost without a word, or arrives twice, when the phone kills the page',
  () =>
    killOver(here, [
      {
        what: 'a file',
        path: '/chat/send',
        begin: inTheChat,
        press: (page) =>
          sendFile(page, { name: 'plan.pdf', mimeType: 'application/pdf', buffer: Buffer.alloc(1000, 1) }),
        // The name becomes part of a pattern that lets other things stand before it, so one notice
        // may list several losses. A notice reading "This may not have arrived: your report,
        // plan.pdf" would do.
        holds: (page, two) => arrivedOrSaid(page, 'plan.pdf', () => sent(two).some(uploadOf)),
      },
      {
        what: 'a message that is passed on',
        path: '/chat/forward',
        begin: async (page, two) => {
          await inTheChat(page, two);
          await doWith(page, 'The bridge is closed', 'Forward');
        },
        press: (page) => use(page.getByTestId('forward-to-branch')),
        // The branch is read by others too, so only a message with this sender's id counts.
        holds: (page, { who }) =>
          arrivedOrSaid(page, 'what you passed on', () =>
            messagesOf(here.server, who.handle, 'branch').some(({ senderId }) => senderId === who.id),
          ),
      },
      {
        what: 'a report',
        path: '/reports',
        begin: async (page) => {
          await openTab(page, 'Me');
          await press(page, 'Report a problem');
          await fill(page, { 'What happened': 'At the ford.' });
        },
        press: (page) => press(page, 'Send report'),
        holds: (page, { who }) =>
          arrivedOrSaid(page, 'your report', () =>
            here.server.organisation.userReports.some(({ personId }) => personId === who.id),
          ),
      },
      {
        what: 'a live place',
        path: '/chat/send',
        begin: async (page, two) => {
          await inTheChat(page, two);
          await openAttachSheet(page, 'location');
        },
        press: (page) => press(page, '15 minutes'),
        async holds(page, two) {
          // placesTold counts only reports that name a message of these two, so a live place
          // shared by somebody else cannot raise it. The count is taken after the reopening, and
          // only a later report exceeds it.
          const before = placesTold(two);
          // Either kind of notice will do in place of a report: that nobody follows them, or that
          // colleagues may still see them.
          const isKnown = async () =>
            placesTold(two) > before ||
            (await isSaid(page, /^(Nobody follows where|Colleagues may still see)/));
          // It is looked for after ten seconds, and followed from the next ten on.
          await becomesTrue(page, isKnown, 40_000);
        },
      },
      {
        what: 'a call for help',
        path: '/chat/send',
        begin: async (page, two) => {
          await inTheChat(page, two);
          await press(page, 'SOS: Ask for help');
        },
        press: (page) => page.getByTestId('ask-for-help-yes').click(),
        async holds(page, two) {
          await sees(page, 'Help is on its way');
          // Does not wait for the recording to run out. Once its ring is gone, the messages can be
          // counted.
          await press(page, 'Send it now');
          await page.getByTestId('sos-recording-ring').waitFor({ state: 'detached' });
          // The filter leaves out other messages between the two, so 1 means neither lost nor sent
          // twice.
          expect(sent(two).filter(({ content }) => content.kind === 'sos')).toHaveLength(1);
        },
      },
    ]),
  600_000,
);
