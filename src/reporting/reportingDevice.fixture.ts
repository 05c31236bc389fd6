/*
 * Builds a signed-in test device whose reports end in an array instead of on the network. The
 * preferences are filled first and registered with the service locator, then the axios adapter and
 * the global `fetch` are both replaced. Either way a request is noted in `sent` before
 * `server.answer` decides the reply, so a refused report is seen too. Clean-up hangs on the
 * running test, so this has to be called from inside one.
 */
import axios from 'axios';
import { onTestFinished, vi } from 'vitest';
import { CustomerAccountScope } from '../account/CustomerAccountScope.ts';
import { serverConfig } from '../account/contract/serverConfig.fixture.ts';
import { signedInPrefs, trustServer } from '../account/signedInPrefs.fixture.ts';
import { answering, type FakeAnswer } from '../network/answering.fixture.ts';
import { getIt } from '../services.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

interface Sent {
  path: string | undefined;
  key: unknown;
  body: Record<string, unknown>;
}

/** For tests: Ada is signed in on a server that wants every report, and the clock is the test's. */
export async function reportingDevice(policy: object = {}) {
  // Timers stay real, so awaited work goes on as usual; `pass` moves the date and fires nothing.
  vi.useFakeTimers({ toFake: ['Date'] });
  const store = await signedInPrefs();
  await trustServer(store, 'harbour', 100 * 86_400_000);
  await store.setStringValue('account_profiles', JSON.stringify([{ id: 'ada', serverId: 'harbour' }]));
  const report_endpoints = {
    incident: '/errors',
    audit_event: '/audit',
    presence: '/state',
    sos_event: '/sos',
  };
  const config = serverConfig({ report_endpoints }, policy);
  await CustomerAccountScope.writeForActiveAccount(
    store,
    'customer_bootstrap_config',
    JSON.stringify(config),
  );
  getIt.lazySingleton(SharedPrefsStorageService, () => store);
  onTestFinished(() => {
    getIt.clear();
    vi.restoreAllMocks();
    vi.useRealTimers();
  });

  const sent: Sent[] = [];
  const server = { answer: (_sent: Sent): FakeAnswer | Promise<FakeAnswer> => ({}) };
  axios.defaults.adapter = answering(({ url, headers, data }) => {
    const one = { path: url, key: headers.get('Idempotency-Key'), body: JSON.parse(data) };
    sent.push(one);
    return server.answer(one);
  });
  // What must outlive the page goes this way.
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input) => {
    // `Request` gives the whole address, so `path` is absolute here, while an axios entry keeps
    // the url as it was passed.
    const request = new Request(input);
    const one = { path: request.url, key: undefined, body: await request.json() };
    sent.push(one);
    const { status = 200, data = {} } = await server.answer(one);
    return Response.json(data, { status });
  });
  return {
    store,
    sent,
    server,
    pass: (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000),
    putInForce: (accountId: string) =>
      CustomerAccountScope.setActiveAccountForServer(store, accountId, 'harbour'),
  };
}
