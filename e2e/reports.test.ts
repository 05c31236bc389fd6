/*
 * Brings about errors, cut connections and phone events in the app, and checks which reports reach
 * the server, how often and under whose account. heard() and actions() read what the server has
 * recorded, queued() what the browser still holds back. Reports come in their own time, so the
 * tests wait for one that must arrive before they assert that another is absent. The server is
 * shared: its lists are emptied before each test, and a page that reports late would write into
 * the next test's lists.
 */
import type { Page } from 'playwright-core';
import { beforeEach, expect, it } from 'vitest';
import { reportsOf, switchTelemetry } from '../server/reports/verbs.fixture.ts';
import { arriveAt, eventually, isIn, openAccount, signIn, signOut } from './steps.ts';
import { storedBy } from './storedBy.ts';
import { practice } from './support.ts';

const here = practice({ voice: false });
const [amara, mei] = ['amara', 'mei'];
const atWork = { latitude: 46.56, longitude: 8.56, accuracy: 12.5 };

beforeEach(() => {
  here.server.organisation.reports.length = 0;
  here.server.requests.length = 0;
  // The third test turns telemetry off, and the setting would otherwise carry over to the tests
  // after it.
  switchTelemetry(here.server, true);
});

const heard = (kind: string, from = amara) => reportsOf(here.server, from, kind);
/**
 * Joins category and outcome into one text, such as "login succeeded", in the order the server
 * lists them.
 */
const actions = (from = amara) =>
  heard('audit_event', from).map((one) => `${one.action_category} ${one.action_outcome}`);
const comingsAndGoings = () => heard('coming_and_going').map(({ kind }) => kind);
/**
 * One text of all the queue's keys and values, empty when nothing is held back, so tests can
 * search it without knowing its layout.
 */
const queued = async (page: Page) =>
  Object.entries(await storedBy(page))
    .filter(([key]) => key.includes('offline_payload_queue'))
    .join();

async function amaraSignsIn(page: Page): Promise<void> {
  await arriveAt(page, here.server);
  await signIn(page, amara);
  await isIn(page, 'Amara Okafor');
  await eventually(comingsAndGoings).toEqual(['opened']);
}

/** Errors that nobody catches, some milliseconds apart. */
function throwIn(page: Page, words: string, times = 1): Promise<void> {
  here.expectUncaught(words);
  return page.evaluate(
    async ([words, times]) => {
      for (let thrown = 0; thrown < times; thrown++) {
        // Thrown from a timer, the error belongs to nobody and reaches the window as uncaught.
        // Thrown directly, it would reject the evaluate call instead.
        setTimeout(() => {
          throw new RangeError(words);
        });
        await new Promise((next) => setTimeout(next, 10));
      }
    },
    [words, times] as const,
  );
}

it('reports an error once and without its words, and a hundred of the same twice', async () => {
  const page = await here.newWindow();
  await amaraSignsIn(page);
  await throwIn(page, 'The rope is too short');
  await eventually(() => actions()).toContain('report_upload succeeded');
  // Exactly one incident. A RangeError is reported as class "argument", with a fingerprint in
  // place of its words.
  expect(heard('incident')).toMatchObject([
    {
      source: 'run_zone',
      severity: 'fatal',
      error_class: 'argument',
      error_fingerprint: expect.stringMatching(/^[0-9a-f]{8}$/),
      stack_frame_count: 1,
      platform: 'web',
    },
  ]);

  // The hundred repeats add a single upload: one from before and one now make two.
  await throwIn(page, 'The rope is too short', 100);
  const uploads = () => actions().filter((one) => one === 'report_upload succeeded');
  await eventually(uploads).toHaveLength(2);
  await signOut(page);
  await eventually(comingsAndGoings).toEqual(['opened', 'signed_out']);
  expect(heard('incident')).toHaveLength(2);
  // Searches all recorded requests, so the words may not slip out through some other report
  // either.
  expect(JSON.stringify(here.server.requests)).not.toContain('rope');
  expect(actions()).toEqual(expect.arrayContaining(['login succeeded', 'logout requested']));
  expect(heard('presence')[0]).toMatchObject({ availability: 'available', reason_code: 'startup_ready' });
  // Nobody allowed the position, and nobody was asked.
  expect(heard('telemetry')).toEqual([]);
});

it('keeps what could not be sent, over a reload and another’s visit, for the account that made it', async () => {
  const page = await here.newWindow();
  await amaraSignsIn(page);
  const cutOff = (path: string) => here.server.disturb(path, { drop: true, times: Infinity });
  // Cut off separately because they are mended at different times: the incidents before the
  // reload, the actions not until Amara has signed out.
  const [mendIncidents, mendActions] = [cutOff('/reports/incidents'), cutOff('/reports/audit-events')];
  await throwIn(page, 'In the valley');
  // The reload must not come before the report is in storage, or there would be nothing for the
  // next page to send.
  await eventually(() => queued(page)).toContain('report_upload');

  mendIncidents();
  await page.reload();
  await eventually(() => heard('incident')).toHaveLength(1);
  await eventually(() => queued(page)).not.toContain('client_error_report_v1');
  // These two come from the page that the reload ended, not from the one that replaced it.
  await eventually(comingsAndGoings).toContain('closed');
  await eventually(() => heard('presence').map(({ availability }) => availability)).toContain('offline');

  const mendAgain = cutOff('/reports/incidents');
  await isIn(page, 'Amara Okafor');
  await throwIn(page, 'On the ridge');
  // One entry for each of the two errors, as the actions are still cut off. The \W+ spans whatever
  // punctuation stands between key and value in the stored text.
  await eventually(async () => (await queued(page)).match(/action_category\W+report_upload/g)).toHaveLength(
    2,
  );
  await signOut(page);
  await page.getByLabel('Email', { exact: true }).waitFor();
  // Mended after Amara is out, so her remaining reports could travel during Mei's visit. They must
  // not, under either name.
  mendAgain();
  mendActions();

  await signIn(page, mei);
  await isIn(page, 'Mei Chen');
  await eventually(() => actions(mei)).toContain('login succeeded');
  await signOut(page);
  await eventually(() => actions(mei)).toContain('logout requested');
  // Amara's second incident is still held back: her count stays at 1 and Mei's at 0.
  expect([heard('incident').length, heard('incident', mei).length]).toEqual([1, 0]);
  expect(actions(mei)).not.toContain('report_upload queued');

  await signIn(page, amara);
  await eventually(() => heard('incident')).toHaveLength(2);
  // The held entries arrive in the order they were made, her logout last.
  await eventually(() => actions().filter((one) => /queued|logout/.test(one))).toEqual([
    'report_upload queued',
    'report_upload queued',
    'logout requested',
  ]);
  // Or the window's last words would arrive in the next test.
  await signOut(page);
  await page.getByLabel('Email', { exact: true }).waitFor();
});

it('sends no errors and no presence with telemetry off, and gives a night’s event no place of the day', async () => {
  switchTelemetry(here.server, false);
  const { page, host } = await here.newPhone({ geolocation: atWork });
  host.permissions.status.location = 'granted';
  await amaraSignsIn(page);
  await throwIn(page, 'Nobody wants to know');
  // Position reports still come with telemetry off, since the phone has granted the location. The
  // accuracy of 12.5 arrives rounded as 13.
  await eventually(() => heard('telemetry')).toMatchObject([
    { latitude: 46.56, accuracy_m: 13, device_model: 'fieldline R7', ip_address: '192.168.4.23' },
  ]);

  // Eight hours back and now. The older event is checked below for having no lat, as the phone's
  // present position says nothing about where it was then.
  const [lastNight, justNow] = [Date.now() - 8 * 3_600_000, Date.now()];
  for (const at of [lastNight, justNow]) host.appTask.sweepAway(at);
  await page.reload();
  const killed = () => heard('coming_and_going').filter(({ kind }) => kind === 'killed');
  await eventually(() => killed().map(({ happened_at }) => happened_at)).toEqual([lastNight, justNow]);
  expect(killed()[0]).not.toHaveProperty('lat');

  await signOut(page);
  // Waits until signing out has taken effect, so that the set below includes late reports. It has
  // neither incidents nor presence.
  await eventually(() => host.appTask.watched).toBe(false);
  const kinds = new Set(here.server.organisation.reports.map(({ kind }) => kind));
  expect(kinds).toEqual(new Set(['audit_event', 'coming_and_going', 'telemetry']));
});

it('reports a part of the screen that could not be drawn, as an error that the app outlived', async () => {
  const page = await here.newWindow();
  await amaraSignsIn(page);
  await page.evaluate(() => {
    // Bound to the document because the native method fails when called without it.
    const create = document.createElement.bind(document);
    document.createElement = (tag: string) => {
      if (tag === 'button') throw new DOMException('No more buttons', 'InvalidStateError');
      return create(tag);
    };
  });
  // Opening the account needs new buttons, and drawing them now throws. The app catches this one,
  // hence "error" and not "fatal".
  await openAccount(page);
  await eventually(() => heard('incident')[0]).toMatchObject({
    source: 'react_framework',
    severity: 'error',
    error_class: 'state',
    context_code: expect.any(String),
  });
});
