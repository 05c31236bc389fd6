import { onTestFinished, vi } from 'vitest';
import { AppInTest } from '../../../../server/account/AppInTest.fixture.ts';
import { PracticeServer } from '../../../../server/PracticeServer.ts';
import { CustomerAccountScope } from '../../../account/CustomerAccountScope.ts';
import { signedInPrefs } from '../../../account/signedInPrefs.fixture.ts';

/** For tests: Jonas on the practice server, without the container, and a player that notes what it is given. */
export async function serverSpeechInTest() {
  const server = await PracticeServer.start({ port: 0, voice: false });
  const store = await signedInPrefs();
  vi.spyOn(console, 'debug').mockReturnValue();
  onTestFinished(() => {
    vi.restoreAllMocks();
    return server.stop();
  });

  async function signIn(who: string): Promise<void> {
    const app = new AppInTest(server);
    await app.signIn(who);
    await CustomerAccountScope.setActiveAccountForServer(store, who, 'harbour');
    await app.handOverTo(store);
  }
  await signIn('jonas');

  const played: Buffer[] = [];
  const play = vi.fn(async (bytes: Blob) => void played.push(Buffer.from(await bytes.arrayBuffer())));

  /** Once the next request for the path has come, gives what lets it be answered. */
  async function holdBack(path: string): Promise<() => void> {
    const before = server.requestsTo(path).length;
    let answer = () => {};
    server.disturb(path, {
      after: new Promise<void>((resolve) => {
        answer = resolve;
      }),
    });
    await vi.waitUntil(() => server.requestsTo(path).length > before, 10_000);
    return answer;
  }
  return { server, store, signIn, holdBack, played, player: { play, stop() {} } };
}
