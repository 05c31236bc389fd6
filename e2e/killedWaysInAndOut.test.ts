import { expect, it } from 'vitest';
import { callOf, isInTheRoom } from '../server/calls/progress.ts';
import { partyOf } from '../server/calls/records.ts';
import { colleagueAnswers, colleagueCalls, colleagueHangsUp, isRung } from '../server/calls/verbs.fixture.ts';
import { asksOnto } from '../server/invites/verbs.fixture.ts';
import { clock, slide, status } from './calling.ts';
import { becomesTrue, inTheChat, killOver, type Press, type Two } from './killing.ts';
import { eventually, fill, press, sees, signIn, signOut } from './steps.ts';
import { practice } from './support.ts';

const here = practice();

const peerIsFree = ({ peer }: Two) => callOf(here.server.organisation, peer) === undefined;

const isOnACall: Press['begin'] = async (page, two) => {
  await inTheChat(page, two);
  await page.getByTestId('chat-call').click();
  await page.getByRole('dialog').getByRole('button', { name: 'Call' }).click();
  await eventually(() => isRung(here.server, two.peer.handle)).toBe(true);
  colleagueAnswers(here.server, two.peer.handle);
  await status(page, clock);
};

/** Who has yet to choose a password of their own. */
const choosesAPassword: Press['begin'] = async (page, { who, peer }) => {
  Object.assign(who, { mustChangePassword: true, password: peer.password });
  await signIn(page, who.handle);
  await fill(page, { 'New password': 'bluemountain', 'The new password again': 'bluemountain' });
};

/** While their first one still holds, nothing may have been sent yet: then they are asked to choose again. */
const hearsOfTheNewPassword: Press['holds'] = (page, { who }) =>
  sees(page, who.mustChangePassword ? /may have been saved|You need a new password/ : /may have been saved/);

it('nobody is left in a call, between channels or half signed in when the phone kills the page', async () => {
  // Else nobody but the server can end a call whose name no page has ever heard.
  here.server.organisation.calls.historyNamesRunning = true;
  // A busy machine takes long to open the app.
  here.server.organisation.calls.ringSeconds = 300;
  await killOver(here, [
    {
      what: 'a call',
      path: '/calls/start',
      begin: async (page, two) => {
        await inTheChat(page, two);
        await page.getByTestId('chat-call').click();
      },
      press: (page) => page.getByRole('dialog').getByRole('button', { name: 'Call' }).click(),
      holds: (page, two) => becomesTrue(page, () => peerIsFree(two)),
    },
    {
      what: 'the end of a call',
      path: '/calls/*/end',
      begin: isOnACall,
      press: (page) => press(page, 'End'),
      holds: (page, two) => becomesTrue(page, () => peerIsFree(two)),
    },
    {
      what: 'nothing, in a call',
      path: null,
      begin: isOnACall,
      press: async () => {},
      async holds(page, two) {
        await sees(page, `Your call with ${two.peer.name} broke off.`);
        expect(peerIsFree(two)).toBe(true);
      },
    },
    {
      what: 'the answer to a call',
      path: '/calls/*/answer',
      async begin(page, { who, peer }) {
        colleagueCalls(here.server, peer.handle, who.handle);
        await status(page, 'Incoming call');
      },
      press: (page) => slide(page, 200),
      // They are on it, or it has ended: their caller talks to nobody in neither case.
      async holds(page, two) {
        const { organisation } = here.server;
        const isOnIt = () => {
          const call = callOf(organisation, two.who);
          const own = call && partyOf(call, two.who.id);
          return !own || isInTheRoom(here.server, call, own);
        };
        await eventually(isOnIt).toBe(true);
        if (!peerIsFree(two)) colleagueHangsUp(here.server, two.peer.handle);
        await page.getByTestId('call-screen').waitFor({ state: 'detached' });
      },
    },
    {
      what: 'a "yes" to an invitation',
      path: '/channel-invites/*/accept',
      begin: async (page, { who, peer }) => {
        asksOnto(here.server, peer.handle, who.handle, '11');
        await sees(page, 'is asking you to join');
      },
      press: (page) => press(page, 'Join'),
      holds: (page, { who }) =>
        becomesTrue(page, () =>
          [...here.server.signaling.roomFor('11').members.values()].some(({ person }) => person === who),
        ),
    },
    {
      what: 'a sign-out',
      path: '/auth/logout',
      press: signOut,
      async holds(page, { who }) {
        await page.getByLabel('Password', { exact: true }).waitFor();
        await eventually(() =>
          here.server.organisation.sessions.some(({ personId }) => personId === who.id),
        ).toBe(false);
      },
    },
    {
      what: 'nothing, where they sign in with their first password',
      path: null,
      begin: choosesAPassword,
      async press(page) {
        await press(page, 'Save password');
        await sees(page, 'Sign in with your new password.');
      },
      holds: hearsOfTheNewPassword,
    },
    {
      what: 'a first password',
      path: '/auth/password',
      begin: choosesAPassword,
      press: (page) => press(page, 'Save password'),
      holds: hearsOfTheNewPassword,
    },
  ]);
}, 600_000);
