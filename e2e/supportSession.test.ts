/*
 * One phone page goes through four support sessions in turn: the user ends the first, declines the
 * second, support ends the third and a sign-out ends the last. supportAsks puts a request to the
 * practice server and gives an object whose status, header and rows the test watches while the app
 * fills them. The sessions share the page and its sign-in, so the sign-out has to come last.
 */
import { expect, it } from 'vitest';
import { supportAsks, supportEnds } from '../server/support/verbs.fixture.ts';
import { arriveAt, eventually, press, sees, signIn, signOut } from './steps.ts';
import { practice } from './support.ts';
import { talkButton } from './talking.ts';

const here = practice();

const events = '/debug/sessions/:id/events';

it('streams a headset press to support once allowed, through a 503, until either side or a sign-out ends it', async () => {
  const { page, host } = await here.newPhone();
  const { organisation } = here.server;
  const [bar, card] = [page.getByTestId('live-debug-bar'), page.getByTestId('live-debug-ask')];
  const first = supportAsks(organisation, 'amara', ' ');
  await arriveAt(page, here.server);
  await signIn(page, 'amara');
  await sees(page, "Your branch asked to see this phone's technical log for 30 minutes");
  await press(page, 'Join a channel to start talking');
  await sees(page, 'Nobody is speaking.');
  await eventually(() => host.talkService.isRunning).toBe(true);
  // Behind the lock the question goes away, and as long as it has no answer nothing is captured or
  // sent.
  await host.keyguard.lock();
  await card.waitFor({ state: 'detached' });
  await host.keyguard.unlock();
  expect([host.liveDebug.isCapturing, here.server.requestsTo(events)]).toEqual([false, []]);

  await press(page, 'Allow');
  await bar.waitFor();
  await eventually(() => first.header).toMatchObject({
    device: { model: 'Phone' },
    app: { version_code: 1, build_mode: 'release', channel: { joined: true } },
  });
  // Set only after the header has arrived, so the 503 meets a stream that already runs.
  here.server.disturb(events, { status: 503 });
  const outcomes = () => first.rows.filter(({ name }) => name === 'press_outcome');
  await host.talkService.press('pttToggle');
  // Without this wait the second press could come before the talk has begun, and its outcome need
  // not be talk_stopped.
  await eventually(() => first.rows.map(({ name }) => name)).toContain('floor.press_answered');
  await host.talkService.press('pttToggle');
  await eventually(outcomes).toMatchObject([
    { corr: 'press-1', data: { n: 1, outcome: 'talk_started' } },
    { corr: 'press-2', data: { n: 2, outcome: 'talk_stopped' } },
  ]);
  await page.getByTestId('live-debug-end').click();
  await eventually(() => [first.endedBecause, host.liveDebug.isCapturing]).toEqual(['app_stopped', false]);
  await bar.waitFor({ state: 'detached' });
  // No row is lost or doubled on the way: 1, 2, 4 would be held against 1, 2, 3 and fail.
  expect(first.rows.map(({ seq }) => seq)).toEqual(first.rows.map((_, index) => index + 1));
  expect(first.rows.map(({ name }) => name)).toEqual(expect.arrayContaining(['started', 'ingress', 'ended']));
  expect(JSON.stringify([first.header, first.rows])).not.toMatch(/amara|okafor/i);

  // Asks before the reload, so the question is there when the page starts. The session is given
  // back as soon as it is answered, and goes on changing after that.
  async function askedAgain(answer: string) {
    const session = supportAsks(organisation, 'amara');
    await page.reload();
    await talkButton(page).waitFor();
    await press(page, answer);
    await eventually(() => session.status).not.toBe('requested');
    return session;
  }
  expect(await askedAgain('Not now')).toMatchObject({ status: 'declined', rows: [] });

  const endedBySupport = await askedAgain('Allow');
  await bar.waitFor();
  supportEnds(endedBySupport);
  await bar.waitFor({ state: 'detached' });

  const last = await askedAgain('Allow');
  await bar.waitFor();
  await signOut(page);
  await eventually(() => last.endedBecause).toBe('signed_out');
  expect(last.rows.find(({ name }) => name === 'ended')?.data).toEqual({ reason: 'signed_out' });
  await bar.waitFor({ state: 'detached' });
}, 180_000);
