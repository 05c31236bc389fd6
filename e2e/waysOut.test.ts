/*
 * Checks the links that lead from the app to another one on the phone: the download on the update
 * page, a notice's link and a link in a message. The phone's bridge records each address it is
 * asked to open, and can be made to answer no or to fail. The test holds the app at the update
 * page first, then lifts that and signs in for the other two.
 */
import { afterEach, it } from 'vitest';
import { emptyAllConversations, writes } from '../server/chat/verbs.fixture.ts';
import { operatorSendsNotice } from '../server/notices/verbs.fixture.ts';
import { buildSettings } from '../src/network/buildSettings.ts';
import { openConversation } from './chatting.ts';
import { chooseServer, eventually, press, sees, signIn } from './steps.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });

// The server outlives the test, so the forced update is taken back even if the test fails before
// doing so itself.
afterEach(() => {
  here.server.maker.update.needed = false;
});

it('leaves the app through the phone, and says when nothing there opens a link', async () => {
  const { server } = here;
  emptyAllConversations(server);
  writes(server, 'jonas', { to: 'amara' }, 'See www.example.org/map');
  operatorSendsNotice(server, 'New rota', { custom_link: 'https://example.org/rota' });
  const url = 'https://builds.example/corvane-9.apk';
  Object.assign(server.maker.update, {
    needed: true,
    must: true,
    version: '9.0.0',
    downloads: [{ kind: 'file', label: 'Download the app', url }],
  });
  const { page, host } = await here.newPhone();
  host.device.signer.current = [buildSettings.directSigningDigest];
  const asked = () => host.told('corvane/app_links', 'openInAnotherApp').map(({ address }) => address);
  const download = page.getByRole('link', { name: 'Download the app' });

  // The phone answers that nothing took the link, until the returned function restores its usual
  // answer.
  const install = host.change('corvane/app_links', 'openInAnotherApp', () => false);
  await page.goto(server.origin);
  await download.click();
  await sees(page, 'Nothing on this device opens links.');
  install();
  await download.click();
  // The refused attempt was recorded too, so two clicks give two addresses.
  await eventually(asked).toEqual([url, url]);

  server.maker.update.needed = false;
  await press(page, 'Check again');
  await chooseServer(page, server.origin);
  await signIn(page, 'amara');
  await press(page, 'Open link');
  await eventually(asked).toContain('https://example.org/rota');
  await page.keyboard.press('Escape');
  // A call that fails is told apart from the answer no: this time the app says that the link could
  // not be opened.
  host.fail('corvane/app_links', 'openInAnotherApp');
  await openConversation(page, 'Jonas Lindqvist');
  // The message holds the address without a scheme, and the link made from it carries https.
  await page.getByRole('link', { name: 'Link, https://www.example.org/map' }).click();
  await sees(page, 'That link could not be opened.');
});
