import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { expect } from 'vitest';
import { eventually } from './steps.ts';

/** What a window sends and plays. */
interface Sound {
  /** As the browser counts it. Both only grow. */
  heard(): Promise<number>;
  sent(): Promise<number>;
  /** The share of the voices' packets that have arrived. */
  arrived(): Promise<number>;
  /** How many of the voices that it receives now have made a sound. */
  voicesHeard(): Promise<number>;
  openMicrophones(): number;
  /** The names of the devices that its voices go to. */
  playsThrough(): Promise<string[]>;
}

declare global {
  interface Window {
    sound: Sound;
  }
}

/** Has a page that is opened afterwards count its sound. */
export const countSound = (page: Page): Promise<unknown> =>
  page.addInitScript(() => {
    const connections: RTCPeerConnection[] = [];
    const { RTCPeerConnection: Connection } = window;
    window.RTCPeerConnection = class extends Connection {
      constructor(configuration?: RTCConfiguration) {
        super(configuration);
        connections.push(this);
      }
    };
    const microphones: MediaStreamTrack[] = [];
    const { getUserMedia } = MediaDevices.prototype;
    MediaDevices.prototype.getUserMedia = async function (wanted) {
      const stream = await getUserMedia.call(this, wanted);
      microphones.push(...stream.getAudioTracks());
      return stream;
    };
    const sumOf = async (type: string, key: string, count: (value: unknown) => number = Number) => {
      let sum = 0;
      for (const connection of connections) {
        for (const entry of (await connection.getStats()).values()) {
          if (entry.type === type) sum += count(entry[key] ?? 0);
        }
      }
      return sum;
    };
    const players = new Set<HTMLMediaElement>();
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function () {
      players.add(this);
      return play.call(this);
    };
    window.sound = {
      heard: () => sumOf('inbound-rtp', 'totalAudioEnergy'),
      sent: () => sumOf('outbound-rtp', 'bytesSent'),
      async arrived() {
        const received = await sumOf('inbound-rtp', 'packetsReceived');
        return received / (received + (await sumOf('inbound-rtp', 'packetsLost')));
      },
      voicesHeard: () => sumOf('inbound-rtp', 'totalAudioEnergy', (energy) => Number(Number(energy) > 0.001)),
      openMicrophones: () => microphones.filter(({ readyState }) => readyState === 'live').length,
      async playsThrough() {
        const devices = await navigator.mediaDevices.enumerateDevices();
        const voices = [...players].filter(({ srcObject }) => srcObject);
        return voices.flatMap(({ sinkId }) =>
          devices.flatMap(({ kind, deviceId, label }) =>
            kind === 'audiooutput' && deviceId === (sinkId || 'default') ? label : [],
          ),
        );
      },
    };
  });

export const heard = (page: Page) => page.evaluate(() => window.sound.heard());
const sent = (page: Page) => page.evaluate(() => window.sound.sent());
export const openMicrophones = (page: Page) => page.evaluate(() => window.sound.openMicrophones());

/** What was heard by the time that a voice went off. The browser lets its measure of the loudness fall bit by bit. */
export async function heardInAll(page: Page): Promise<number> {
  const heardInAWhile = async () => {
    const before = await heard(page);
    await wait(200);
    return (await heard(page)) - before;
  };
  await eventually(heardInAWhile).toBeLessThan(0.000_01);
  return heard(page);
}

export async function hearsMore(page: Page): Promise<void> {
  const before = await heard(page);
  await eventually(() => heard(page)).toBeGreaterThan(before + 0.001);
}

/** About half a second of voice goes out. */
export async function sendsMore(page: Page): Promise<void> {
  const before = await sent(page);
  await eventually(() => sent(page)).toBeGreaterThan(before + 2000);
}

/** The microphone is closed: not even silence goes out. */
export async function sendsNothing(page: Page): Promise<void> {
  const sentInAWhile = async () => {
    const before = await sent(page);
    await wait(700);
    return (await sent(page)) - before;
  };
  // What is on its way still goes out, and on a busy machine its last packet comes late.
  await wait(300);
  if ((await sentInAWhile()) > 0) expect(await sentInAWhile()).toBe(0);
}

/** From now on, the loudest that the page's audio elements have played. */
export async function listen(page: Page): Promise<() => Promise<number>> {
  const ear = await page.evaluateHandle(() => {
    const ear = { peak: 0 };
    const context = new AudioContext();
    const analyser = new AnalyserNode(context, { fftSize: 32_768 });
    const known = new WeakSet();
    const { play } = HTMLMediaElement.prototype;
    HTMLMediaElement.prototype.play = function () {
      if (!known.has(this))
        context.createMediaElementSource(this).connect(analyser).connect(context.destination);
      known.add(this);
      return play.call(this);
    };
    const samples = new Float32Array(analyser.fftSize);
    setInterval(() => {
      analyser.getFloatTimeDomainData(samples);
      ear.peak = samples.reduce((most, one) => Math.max(most, one), ear.peak);
    }, 100);
    return ear;
  });
  return () => ear.evaluate(({ peak }) => peak);
}
