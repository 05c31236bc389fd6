import type { Page } from 'playwright-core';
import type { UnseenTask } from '../../src/host/channels/unseenPageChannel.ts';
import type { LocalNotification } from '../../src/host/notifications/LocalNotification.ts';
import { HostWire } from './HostWire.ts';

const pageChannel = 'corvane/unseen_page';

/** The pages that the phone runs without showing them, and the service that keeps the call watch's page open. */
export function unseen(wire: HostWire) {
  let origin = '';
  let watchPage: Promise<Page | null> | undefined;

  /** Null when the test has ended meanwhile. */
  async function open(task: UnseenTask, done: () => void): Promise<Page | null> {
    const own = new HostWire(wire);
    own.answer(pageChannel, { task: () => task, done });
    try {
      const page = await wire.page.context().newPage();
      page.on('pageerror', (error) => wire.faults.push(`An unseen page failed: ${error}`));
      page.on('close', done);
      await own.attach(page);
      await page.goto(`${origin || new URL(wire.page.url()).origin}/unseen.html`);
      return page;
    } catch (error) {
      if (!wire.page.isClosed()) wire.faults.push(`An unseen page did not open: ${error}`);
      done();
      return null;
    }
  }

  const phone = {
    /** What the app has set up as the service's notification. */
    notice: null as LocalNotification | null,
    isWatching: false,

    /** Opens a page for a push or a press, and ends when that has done its work. */
    async run(task: Exclude<UnseenTask, { kind: 'watch' }>): Promise<void> {
      let page: Promise<Page | null> | undefined;
      await new Promise<void>((done) => {
        page = open(task, done);
      });
      await (await page)?.close();
    },

    /** A phone opens the watch's page as the service starts. Here a test that is about it does: a page costs time. */
    async letTheWatchRun(): Promise<void> {
      if (!phone.isWatching) throw new Error('The app has not started the call watch.');
      watchPage ??= open({ kind: 'watch' }, () => {});
      await watchPage;
    },
  };

  const onlyUnseen = () => void wire.faults.push(`The app's own page spoke on ${pageChannel}.`);
  wire.answer(pageChannel, { task: onlyUnseen, done: onlyUnseen });
  wire.answer('corvane/background_service', {
    configure({ notification }) {
      phone.notice = notification as LocalNotification;
      origin = new URL(wire.page.url()).origin;
    },
    isRunning: () => phone.isWatching,
    start() {
      phone.isWatching = phone.notice !== null;
    },
    async stop() {
      const page = watchPage;
      watchPage = undefined;
      phone.isWatching = false;
      await (await page)?.close();
    },
  });
  return phone;
}
