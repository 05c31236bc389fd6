/*
 * Compares how much of the heard speech is made up when lines lose or delay packets, for the app
 * and for a bare client, and times how soon the app's voice is back after the speaker's network
 * changes. Each person has one line, which is the proxy of both their pages, so its weather meets
 * app and bare client alike. The pages say a looped recording, and the share comes from two
 * readings of the listener's sample counters within one held talk.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { type Browser, chromium, type LaunchOptions, type Page } from 'playwright-core';
import { goodWeather, Line } from '../../e2e/Line.ts';
import { comeOnTheChannel, hold } from '../../e2e/talking.ts';
import type { PracticeServer } from '../../server/PracticeServer.ts';
import { recording } from '../../server/speech/recordings.ts';
import type { Measurement } from './Measurement.ts';
import { bareClient, loadBareClient, openPage, phone, signedInDevice, when } from './pages.ts';

interface Pair {
  speaker: Page;
  listener: Page;
}

const talkTakes = 10_000;
/** The first packets of a talk fill the listener's buffer. */
const settles = 1000;
const lossy = { lost: 0.2, late: [0, 0] } as const;
const unsteady = { lost: 0, late: [20, 180] } as const;

/** Talks over lines that lose and delay what they carry, of the app and of the libraries under it alone. */
export async function measureWeakNetworks(
  server: PracticeServer,
  options: LaunchOptions,
): Promise<Measurement[]> {
  const [amara, jonas] = [await Line.open(server, 'amara'), await Line.open(server, 'jonas')];
  const browser = await chromium.launch(options);
  try {
    const code = await bareClient();
    const openApp = async (handle: string, line: Line) => {
      const page = await openOver(browser, line);
      await comeOnTheChannel(page, server, handle);
      return page;
    };
    const openBare = async (handle: string, line: Line) =>
      loadBareClient(await openOver(browser, line), await signedInDevice(server, handle), code, {
        room: '12',
      });
    const app = { speaker: await openApp('amara', amara), listener: await openApp('jonas', jonas) };
    const bare = { speaker: await openBare('amara', amara), listener: await openBare('jonas', jonas) };

    // The first voice of all comes late, as nothing has come that way before.
    for (const pair of [app, bare]) await madeUpInATalk(pair);
    const measurements: Measurement[] = [];
    for (const [how, speakers, listeners] of [
      ['over good lines', goodWeather, goodWeather],
      ["when the speaker's line loses 20 %", lossy, goodWeather],
      ["when the listener's line loses 20 %", goodWeather, lossy],
      ["when the speaker's line takes 20 to 180 ms", unsteady, goodWeather],
    ] as const) {
      // Both pairs speak over the same two lines, so the weather is set once and the two talks
      // follow each other under it.
      amara.weather = speakers;
      jonas.weather = listeners;
      measurements.push({
        name: `Share of speech that is made up, ${how}`,
        unit: '%',
        value: await madeUpInATalk(app),
        bare: await madeUpInATalk(bare),
      });
    }
    // The last round leaves only the speaker's line unsteady, so the listener's needs no reset
    // before the silence is timed.
    amara.weather = goodWeather;
    return [
      ...measurements,
      {
        name: "From a change of the speaker's network until they are heard again",
        unit: 's',
        value: await silenceAfterAChange(app, amara),
        aim: 3,
      },
    ];
  } finally {
    await browser.close();
    for (const line of [amara, jonas]) line.close();
  }
}

async function openOver(browser: Browser, { proxy }: Line): Promise<Page> {
  const page = await openPage(browser, phone, proxy);
  // openPage has already added a script that replaces getUserMedia with a steady tone. Whichever
  // replacement runs last is the one the page's code gets.
  await page.addInitScript(speak, recording('en').toString('base64'));
  await page.addInitScript(() => {
    const connections: RTCPeerConnection[] = [];
    const { RTCPeerConnection: Connection } = window;
    // A page cannot list its connections, so each is noted as it is made. That works only if this
    // class is in place before the page's own code runs.
    window.RTCPeerConnection = class extends Connection {
      constructor(configuration?: RTCConfiguration) {
        super(configuration);
        connections.push(this);
      }
    };
    // The browser counts from the start of each connection, so a caller has to take the difference
    // of two readings.
    window.samplesPlayed = async () => {
      const played = { all: 0, madeUp: 0 };
      for (const connection of connections) {
        for (const { type, totalSamplesReceived = 0, concealedSamples = 0 } of (
          await connection.getStats()
        ).values()) {
          if (type !== 'inbound-rtp') continue;
          played.all += totalSamplesReceived;
          played.madeUp += concealedSamples;
        }
      }
      return played;
    };
  });
  return page;
}

/** What repairs lost speech does nothing for a steady tone. */
function speak(speech: string): void {
  const sounds = new AudioContext();
  const words = fetch(`data:audio/mp4;base64,${speech}`)
    .then((response) => response.arrayBuffer())
    .then((bytes) => sounds.decodeAudioData(bytes));
  // Decoding began when the page loaded, and a request for the microphone waits for it. The loop
  // keeps the voice going when a talk outlasts the recording.
  navigator.mediaDevices.getUserMedia = async () => {
    const voice = new AudioBufferSourceNode(sounds, { buffer: await words, loop: true });
    const microphone = new MediaStreamAudioDestinationNode(sounds);
    voice.connect(microphone);
    voice.start();
    return microphone.stream;
  };
}

/** In percent. */
async function madeUpInATalk({ speaker, listener }: Pair): Promise<number> {
  const played = () => listener.evaluate(() => window.samplesPlayed());
  const letGo = await hold(speaker);
  await wait(settles);
  const before = await played();
  await wait(talkTakes);
  // Read while the button is still held, so that the end of the talk does not count.
  const after = await played();
  await letGo();
  await wait(settles);
  // The received samples include the made-up ones: 480,000 more received, 24,000 of them made up,
  // give 5.
  return (100 * (after.madeUp - before.madeUp)) / (after.all - before.all);
}

/** In seconds. Whoever speaks presses again as soon as the button lets them. */
async function silenceAfterAChange({ speaker, listener }: Pair, line: Line): Promise<number> {
  const letGo = await hold(speaker);
  await wait(settles);
  const button = (look: string) => speaker.locator(`[data-look="${look}"]`).getByRole('button');
  // The wait starts before the change, as this look might come and go while the network is
  // changing.
  const breaksOff = button('over').waitFor();
  const changed = Date.now();
  await line.changeNetwork(speaker);
  await breaksOff;
  await letGo();
  await button('idle').waitFor();
  // The voice from before has faded by now.
  await listener.evaluate(() => window.listenAnew());
  const letGoAgain = await hold(speaker);
  // listenAnew has emptied the listener's notes, so this is the first sound of the new talk. It is
  // in epoch milliseconds like Date.now(): a change at 10,000 and a sound at 12,500 give 2.5.
  const heard = await when(listener, 'heard');
  await letGoAgain();
  return (heard - changed) / 1000;
}

declare global {
  interface Window {
    samplesPlayed(): Promise<{ all: number; madeUp: number }>;
  }
}
