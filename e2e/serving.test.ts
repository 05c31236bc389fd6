/*
 * Serves the app under the policies and the nginx configuration that the project prints, and uses
 * it as people would, to show that these guards let the app work. The tests share one practice
 * server for talk, chat and accounts, while the app itself comes from a second server on another
 * origin, so that loading, calls and pictures have to cross origins. Nginx stands in front twice:
 * once to serve the app's folder, and once to pass requests on to the practice server. Whatever a
 * test starts or replaces is stopped or put back when that test finishes.
 */
import axios from 'axios';
import { expect, it, onTestFinished, vi } from 'vitest';
import { sendsPicture } from '../server/chat/media/verbs.fixture.ts';
import { emptyAllConversations, messagesOf } from '../server/chat/verbs.fixture.ts';
import { PracticeServer } from '../server/PracticeServer.ts';
import { printedPolicies } from '../server/printedPolicies.ts';
import { MemberInTest } from '../server/voice/MemberInTest.fixture.ts';
import { appFolder } from '../tools/buildApp.ts';
import { leaveConversation, openConversation, write } from './chatting.ts';
import { serveAsPrinted, standBefore } from './nginx.ts';
import { chooseServer, eventually, openTab, press, signIn } from './steps.ts';
import { practice } from './support.ts';
import { hold, talkButton } from './talking.ts';

const here = practice();

/** The app from another origin than the server, the maker's host and the tiles, each by a name of its own. */
async function serveTheApp(printed: string): Promise<string> {
  // The host carries the port and the bare port is taken as well, because the made-up names must
  // lead to the same one. With an origin on port 4321, the maker becomes
  // maker.corvane.localhost:4321.
  const { host, port } = new URL(here.server.origin);
  const [makerHost, tileHost] = [`maker.corvane.localhost:${port}`, `tiles.corvane.localhost:${port}`];
  // Port 0 has the system pick a free port, so the origin is known only after the start. The
  // policy must name the same hosts as the settings, or the browser would refuse what the app asks
  // for.
  const app = await PracticeServer.start({
    port: 0,
    name: 'app.corvane.localhost',
    voice: false,
    settings: { panelHost: host, makerHost, mapTileUrl: `https://${tileHost}/tiles/{z}/{x}/{y}.png` },
    policy: printed
      .replaceAll('talk.example', host)
      .replace('maker.example', makerHost)
      .replace('tiles.example', tileHost),
  });
  // The hook belongs to the running test, so this function has to be called from within one.
  onTestFinished(() => app.stop());
  return app.origin;
}

// The first column serves the title alone. A policy missing from the list arrives as undefined,
// which sets off the default value and fails the test by name.
it.each([
  ['servers of any name', printedPolicies[0]],
  ['one server alone', printedPolicies[1]],
])('the policy for %s lets people in, talk, chat and see the map', async (_for, printed = expect.fail()) => {
  const { server } = here;
  emptyAllConversations(server);
  await sendsPicture(server, 'mei', { group: 1 });
  const page = await here.newWindow();
  const refused: string[] = [];
  // The listener has to be there before the first address is opened, or a refusal during loading
  // would go unnoticed.
  page.context().on('console', (line) => {
    if (line.text().includes('Content Security Policy')) refused.push(line.text());
  });

  await page.goto(await serveTheApp(printed));
  await chooseServer(page, 'TARNFELL');
  await signIn(page, 'amara');
  await press(page, 'Join a channel to start talking');
  await talkButton(page).waitFor();
  const jonas = await MemberInTest.join(server, 'jonas');
  // The button stays down until the other member has heard of it. Letting go earlier could end the
  // talk before it arrived.
  const lift = await hold(page);
  await jonas.hears('user-pushed-ptt-button');
  await lift();
  jonas.socket.close();

  await openConversation(page, 'Winter training');
  const picture = page.getByRole('button', { name: /^Open this picture/ }).locator('img');
  // An image that was refused has a natural width of 0, so a width above 100 shows that the
  // picture itself came through the policy.
  const width = () => picture.last().evaluate((image: HTMLImageElement) => image.naturalWidth);
  await eventually(width).toBeGreaterThan(100);
  await write(page, 'On my way');
  const written = () => messagesOf(server, 'mei', { group: 1 }).map(({ body }) => body);
  await eventually(written).toContain('On my way');
  await leaveConversation(page);

  // The wait begins before the map opens, because a tile that came sooner would be missed.
  const tile = page.waitForResponse((response) => /\/\/tiles\./.test(response.url()) && response.ok());
  await openTab(page, 'Map');
  await tile;
  expect(refused).toEqual([]);
});

it('a missing file has the guards of every other answer, and no browser keeps it for missing', async () => {
  const { agent: httpsAgent, identity } = here.server;
  const { origin, stop } = await serveAsPrinted(appFolder, identity);
  onTestFinished(stop);
  for (const path of ['/assets/gone.js', '/gone.svg', '/api/v1/app/update']) {
    // With no status check axios gives back the 404 instead of throwing, so its headers can be
    // read.
    const { status, headers } = await axios.get(origin + path, { httpsAgent, validateStatus: null });
    expect([status, headers['cache-control']]).toEqual([404, undefined]);
    expect(headers).toMatchObject({
      'strict-transport-security': 'max-age=31536000',
      'x-content-type-options': 'nosniff',
      'cross-origin-opener-policy': 'same-origin',
    });
  }
});

it('nginx before the server, as printed, lets people talk, and the app reads what it refuses', async () => {
  const { server } = here;
  const appOrigin = await serveTheApp(printedPolicies[0] ?? expect.fail());
  // The extra location gives a refusal that nginx answers by itself, without asking the server
  // behind it.
  const front = await standBefore(server, appOrigin, 'location = /refused { return 403; }');
  onTestFinished(() => front.stop());
  // From now on the server names the front's address as its own.
  const origin = front.origin.replace('radio.', '');
  const named = vi.spyOn(server, 'origin', 'get').mockReturnValue(origin);
  onTestFinished(() => named.mockRestore());
  const page = await here.newWindow();
  await page.goto(appOrigin);
  await chooseServer(page, origin);
  await signIn(page, 'amara');
  await press(page, 'Join a channel to start talking');
  await talkButton(page).waitFor();
  // The last sign-in is the one just made. Its forwarded address shows that it came by way of the
  // front.
  const [signedIn] = server.requestsTo('/auth/login').slice(-1);
  expect(signedIn?.headers['x-forwarded-for']).toBe('127.0.0.1');
  const lift = await hold(page);
  await eventually(() => server.signaling.rooms.get('11')?.talk?.member.name).toBe('Amara Okafor');
  await lift();

  const statuses = await page.evaluate(async (origin) => {
    // The body is 101 × 1024 × 1024 = 105,906,176 bytes, for which the front is expected to answer
    // 413. The page is on another origin, and there a fetch fails unless the answer lets the page
    // read it, so getting a status at all shows that refusals carry that permission too.
    const body = new Blob([new Uint8Array(101 * 1024 * 1024)]);
    const answers = [fetch(`${origin}/refused`), fetch(`${origin}/api/`, { method: 'POST', body })];
    return (await Promise.all(answers)).map(({ status }) => status);
  }, origin);
  expect(statuses).toEqual([403, 413]);
});
