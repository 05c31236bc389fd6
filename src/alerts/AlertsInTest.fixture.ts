/*
 * Sets up what a test about alerts runs on: a practice server, a signed-in account whose store
 * holds that server's address and token, and notifications that are recorded instead of shown. The
 * server starts first because its origin and agent go into the store and axios before Jonas signs
 * in. What is returned is live: a test flips notifications.areAllowed, and reads shade and posted
 * as they change.
 */
import axios from 'axios';
import { onTestFinished, vi } from 'vitest';
import { AppInTest } from '../../server/account/AppInTest.fixture.ts';
import { PracticeServer } from '../../server/PracticeServer.ts';
import { AccountInTest } from '../account/AccountInTest.fixture.ts';
import { CorvaneRinger } from '../host/channels/CorvaneRinger.ts';
import { LocalNotifications } from '../host/notifications/LocalNotifications.ts';
import { shadeInTest } from '../host/notifications/shadeInTest.fixture.ts';
import { UpdateClient } from '../reporting/updates/UpdateClient.ts';
import { getIt } from '../services.ts';
import { LocalStore } from '../storage/database/LocalStore.ts';
import { memoryDatabase } from '../storage/database/memoryDatabase.fixture.ts';

/** For tests: Jonas is signed in on a practice server of the test's own, on a phone whose notifications can be seen. */
export async function alertsInTest() {
  const server = await PracticeServer.start({ port: 0, voice: false });
  const app = await AccountInTest.start();
  const { store } = app;
  Object.assign(axios.defaults, { adapter: 'http', httpsAgent: server.agent });
  await store.setStringValue('active_base_url', `${server.origin}/api/customer/v1`);

  async function switchTo(handle: string): Promise<void> {
    const device = new AppInTest(server);
    // The device signs in first, for its panel code and token are what goes into the store. They
    // are written after app.switchTo, when the new account is in force.
    await device.signIn(handle);
    await app.switchTo(handle);
    await store.setStringValue('active_customer_panel_code', device.panelCode);
    await store.setSecureStringValue('api_token', device.token);
  }
  await switchTo('jonas');
  getIt.lazySingleton(LocalStore, () => new LocalStore(memoryDatabase));
  getIt.lazySingleton(UpdateClient, () => new UpdateClient(axios, store));

  const shade = shadeInTest();
  /** The title of each showing, also of one that replaced another. */
  const posted: string[] = [];
  const notifications = { areAllowed: true };
  vi.spyOn(CorvaneRinger, 'chime').mockResolvedValue(true);
  vi.spyOn(LocalNotifications, 'show').mockImplementation(async (notification) => {
    if (!notifications.areAllowed) return false;
    shade.set(notification.id, notification);
    // The new length is at least 1, so a showing reports true. One id shown twice leaves one entry
    // in the shade but two titles here.
    return posted.push(notification.title) > 0;
  });
  onTestFinished(async () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    await server.stop();
  });
  return { server, store, switchTo, notifications, shade, posted };
}
