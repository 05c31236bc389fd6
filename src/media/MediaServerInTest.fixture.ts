/*
 * Sets up a signed-in device for media tests and puts a mock in place of the network. start fills
 * the service registry first, and then the constructor takes over fetch. Each request is noted in
 * asked and then given to answer, which a test may replace between requests. Spies and visits end
 * with the test.
 */
import axios from 'axios';
import { onTestFinished, vi } from 'vitest';
import { signedInPrefs } from '../account/signedInPrefs.fixture.ts';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import '../host/files/imagesInTest.fixture.ts';
import { getIt } from '../services.ts';
import { memoryFiles } from '../storage/memoryFiles.fixture.ts';
import { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** An answer whose body the test sends piece by piece. */
export function slowly(total?: number) {
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  const writer = writable.getWriter();
  return {
    response: new Response(readable, { headers: total ? { 'Content-Length': String(total) } : {} }),
    // Not awaited, as a write may wait for a reader. The reader may also have left by then, and
    // the rejection would otherwise fail the test as unhandled.
    send: (text: string) => void writer.write(new TextEncoder().encode(text)).catch(() => {}),
    end: () => void writer.close().catch(() => {}),
    cut: () => void writer.abort(new TypeError('network error')),
  };
}

/** For tests: a device on which Ada is signed in, with its files, and a network that answers as the test says. */
export class MediaServerInTest {
  static async start(): Promise<MediaServerInTest> {
    const store = await signedInPrefs();
    getIt.clear();
    getIt.lazySingleton(SharedPrefsStorageService, () => store);
    return new MediaServerInTest();
  }

  readonly files = memoryFiles();
  readonly asked: Request[] = [];
  answer: (request: Request) => Response | Promise<Response> = () => new Response('bytes');

  private constructor() {
    // Sends axios through fetch too, so that its requests reach the same mock.
    axios.defaults.adapter = 'fetch';
    vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
      const request = new Request(input, init);
      this.asked.push(request);
      const answer = await this.answer(request);
      // A mocked fetch knows nothing of abort signals. Piping the body with the request's signal
      // makes an abort break off the download midway, while status and headers are taken over from
      // the answer.
      return new Response(
        answer.body?.pipeThrough(new TransformStream(), { signal: request.signal }),
        answer,
      );
    });
    onTestFinished(() => void vi.restoreAllMocks());
  }

  visit(scopeId = 'harbour/ada'): AccountVisit {
    const visit = new AccountVisit({ scopeId, accountId: 'ada', serverId: 'harbour' });
    onTestFinished(() => visit.end());
    return visit;
  }

  get fileNames(): string[] {
    return [...this.files.values()].map(({ name }) => name).sort();
  }
}
