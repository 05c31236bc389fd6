/*
 * Times how long a caller waits for the other's voice after the answer, once in the app and once
 * with the bare libraries, and reports both medians. Three pages share one browser: the app, the
 * bare caller and the callee, who uses the bare client in both cases. The two kinds of call
 * alternate, so a slow spell of the machine falls on both.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { chromium, type LaunchOptions, type Page } from 'playwright-core';
import { openConversation } from '../../e2e/chatting.ts';
import { arriveAt, signIn, tab } from '../../e2e/steps.ts';
import {
  colleagueAnswers,
  colleagueCalls,
  colleagueHangsUp,
  isRung,
} from '../../server/calls/verbs.fixture.ts';
import { writes } from '../../server/chat/verbs.fixture.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { type Measurement, median } from './Measurement.ts';
import { bareClient, loadBareClient, openPage, signedInDevice, when } from './pages.ts';

/**
 * For each of the two kinds. Being odd, it has a true middle: `median` takes index 7 of the 15
 * sorted times.
 */
const calls = 15;
/** Nobody answers faster. */
const ringsFor = 1000;

/** Amara calls Jonas, with the app and with nothing but the libraries in turn. He speaks from the moment he answers. */
export async function measureCalling(server: PracticeServer, options: LaunchOptions): Promise<Measurement[]> {
  const browser = await chromium.launch(options);
  try {
    const code = await bareClient();
    const devices = {
      amara: await signedInDevice(server, 'amara'),
      jonas: await signedInDevice(server, 'jonas'),
    };
    const [app, bareCaller, callee] = [
      await openPage(browser),
      await openPage(browser),
      await openPage(browser),
    ];
    await arriveAt(app, server);
    await signIn(app, 'amara');
    await tab(app, 'Me').waitFor();
    writes(server, 'jonas', { to: 'amara' }, 'Ring me when you can');

    // Expects a call to have been placed already, and waits until Jonas is rung. He joins the room
    // while it still rings, so his own loading is not part of the time.
    const timeOf = async (caller: (room: string) => Promise<Page>): Promise<number> => {
      while (!isRung(server, 'jonas')) await wait(20);
      const room = server.organisation.calls.all.at(-1)?.id ?? '';
      await loadBareClient(callee, devices.jonas, code, { room, isCall: true });
      await wait(ringsFor);
      colleagueAnswers(server, 'jonas');
      // The app's page is already open and is merely handed back. The bare caller loads only now,
      // but its `answered` is set when its socket connects, which leaves the loading out.
      const page = await caller(room);
      const time = (await when(page, 'heard')) - (await when(page, 'answered'));
      colleagueHangsUp(server, 'jonas');
      // Nothing of this call goes on beside the next.
      for (const one of [callee, page]) await one.goto('about:blank');
      return time;
    };

    const times = { app: [] as number[], bare: [] as number[] };
    for (let count = 0; count < calls; count++) {
      // Each call is the first of its page, here as there.
      await app.goto(server.origin);
      await callJonas(app);
      times.app.push(await timeOf(async () => app));
      colleagueCalls(server, 'amara', 'jonas');
      times.bare.push(
        await timeOf((room) => loadBareClient(bareCaller, devices.amara, code, { room, isCall: true })),
      );
    }
    const bare = median(times.bare);
    const name = "From the answer to the other's voice at the caller";
    // The aim moves with the run: if the bare median is 200 ms, the app may take 260 ms.
    return [{ name, unit: 'ms', value: median(times.app), bare, aim: 1.3 * bare }];
  } finally {
    await browser.close();
  }
}

async function callJonas(page: Page): Promise<void> {
  await openConversation(page, 'Jonas Lindqvist');
  await page.getByTestId('chat-call').click();
  await page
    .getByRole('dialog', { name: 'Call Jonas Lindqvist?' })
    .getByRole('button', { name: 'Call' })
    .click();
}
