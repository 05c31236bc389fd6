/**
 * Writes the app's own recordings: short cues, ringtones and what is heard while a call rings elsewhere. Run it with
 * `npm run sounds` after a change here; the files are committed, so that the app computes nothing.
 */
import { writeFileSync } from 'node:fs';

/** What a note sounds like. */
interface Instrument {
  /** Its tones: a multiple of the note's pitch, how loud it is, and after how many seconds a third of it is left. */
  readonly tones: readonly (readonly [multiple: number, loudness: number, fades: number])[];
  /** How many seconds a note takes to begin, and to end. Short is crisp, long is gentle. */
  readonly edges: readonly [begins: number, ends: number];
}

/** When it begins and how long it lasts, in seconds. A second pitch is where it glides to. */
type Note = readonly [at: number, pitch: string, lasts: number, glidesTo?: string];

interface Recipe {
  readonly plays: Instrument;
  readonly notes: readonly Note[];
  /** In decibels; all sounds without it are equally loud. */
  readonly louder?: number;
}

const blip: Instrument = {
  tones: [
    [1, 1, 1],
    [2, 0.25, 0.05],
  ],
  edges: [0.004, 0.025],
};
const wood: Instrument = {
  tones: [
    [1, 1, 0.09],
    [3.93, 0.4, 0.03],
    [9.2, 0.12, 0.01],
  ],
  edges: [0.001, 0.04],
};
const bell: Instrument = {
  tones: [
    [1, 1, 0.4],
    [2, 0.5, 0.28],
    [2.76, 0.3, 0.16],
    [5.4, 0.12, 0.06],
  ],
  edges: [0.002, 0.08],
};
const chime: Instrument = {
  tones: [
    [1, 1, 0.45],
    [2, 0.22, 0.3],
    [3, 0.1, 0.15],
  ],
  edges: [0.02, 0.12],
};
const flute: Instrument = {
  tones: [
    [1, 1, 3],
    [2, 0.3, 3],
    [3, 0.12, 3],
  ],
  edges: [0.03, 0.09],
};
const horn: Instrument = {
  tones: [
    [1, 1, 9],
    [2, 0.6, 9],
    [3, 0.45, 9],
    [4, 0.2, 9],
  ],
  edges: [0.006, 0.012],
};
const line: Instrument = {
  tones: [
    [1, 1, 9],
    [2, 0.2, 9],
  ],
  edges: [0.01, 0.02],
};
const swell: Instrument = {
  tones: [
    [1, 1, 9],
    [2, 0.35, 9],
  ],
  edges: [0.2, 0.35],
};

/** Several notes at equal distances. */
const run = (pitches: string, every: number, lasts = every, from = 0): Note[] =>
  pitches.split(' ').map((pitch, index) => [from + index * every, pitch, lasts]);

const sounds: Record<string, Recipe> = {
  // Over before anybody has drawn breath for the first word.
  press: { plays: blip, notes: [[0, 'E5', 0.055, 'B5']], louder: -4 },
  release: { plays: blip, notes: [[0, 'B5', 0.07, 'D5']], louder: -4 },
  notif: { plays: bell, notes: run('A5 E6', 0.09, 0.35) },
  message: { plays: wood, notes: run('G5 D6', 0.08, 0.18) },
  sent: { plays: blip, notes: [[0, 'G5', 0.11, 'G6']], louder: -3 },
  channel_changed: { plays: wood, notes: run('C5 G5 C6', 0.06, 0.16) },
  dial_tick: { plays: wood, notes: [[0, 'A6', 0.018]] },
  alert: { plays: horn, notes: run('A5 E5 A5 E5 A5 E5', 0.16, 0.15), louder: 3 },
  whisper: { plays: flute, notes: run('E5 A5', 0.15, 0.2), louder: -2 },

  'ringtones/channel_invite': { plays: chime, notes: run('D5 A5 F#5', 0.14, 0.5) },
  'ringtones/call_ended': { plays: flute, notes: run('E5 A4', 0.17, 0.2) },

  'ringtones/soft_chime': { plays: chime, notes: run('C5 E5 G5 C6', 0.24, 0.8), louder: -3 },
  'ringtones/bright_bell': {
    plays: bell,
    notes: [...run('E6 C6', 0.3, 0.6), ...run('G5 E5', 0.3, 0.7, 0.72)],
  },
  'ringtones/warm_chord': { plays: flute, notes: run('F4 A4 C5 F5', 0.012, 1.2) },
  'ringtones/two_note': { plays: chime, notes: run('A5 E5', 0.26, 0.6) },
  'ringtones/rising_call': { plays: flute, notes: run('D5 E5 G5 A5 D5 E5 G5 A5', 0.15, 0.2) },
  'ringtones/marimba': { plays: wood, notes: run('C5 G5 E5 C6 G5 E5 D5 G5', 0.14, 0.3) },
  'ringtones/night_soft': { plays: swell, notes: run('A4 E5', 0.7, 1), louder: -8 },
  'ringtones/urgent_alert': {
    plays: horn,
    notes: run('B5 E6 B5 E6 B5 E6 B5 E6 B5 E6', 0.11, 0.1),
    louder: 3,
  },

  'ringtones/ringback_classic': { plays: line, notes: run('A4', 1), louder: -4 },
  'ringtones/classic_ring': { plays: bell, notes: run('B5 D6 '.repeat(10).trim(), 0.05, 0.12), louder: -4 },
  'ringtones/ringback_double': { plays: line, notes: run('A4 A4', 0.5, 0.3), louder: -4 },
  'ringtones/ringback_soft': { plays: swell, notes: run('B4', 0.8), louder: -7 },
  'ringtones/radio_beep': { plays: line, notes: run('D6', 0.12), louder: -4 },
  'ringtones/low_pulse': { plays: swell, notes: run('E4', 1), louder: -10 },
};

const rate = 16_000;
/** The ear adds up what it hears within this many seconds. */
const moment = 0.2;
const loudness = 0.15;
const mostAtOnce = 0.9;

/** "A4" is the 440 Hz that orchestras tune to. */
function frequencyOf(pitch: string): number {
  const semitones = { C: -9, D: -7, E: -5, F: -4, G: -2, A: 0, B: 2 };
  const [, letter = '', sharp, octave] = /^([A-G])(#?)(\d)$/.exec(pitch) ?? [];
  if (!(letter in semitones)) throw new Error(`${pitch} is no pitch.`);
  const above = semitones[letter as keyof typeof semitones] + (sharp ? 1 : 0) + 12 * (Number(octave) - 4);
  return 440 * 2 ** (above / 12);
}

function record({ plays, notes, louder = 0 }: Recipe): Float64Array {
  const length = Math.max(...notes.map(([at, , lasts]) => at + lasts));
  // An even number, as the file format wants it.
  const samples = new Float64Array(2 * Math.ceil((length * rate) / 2));
  for (const note of notes) play(note, plays, samples);
  const wanted = loudness * 10 ** (louder / 20);
  const loudest = samples.reduce((most, sample) => Math.max(most, Math.abs(sample)), 0);
  const gain = Math.min(wanted / heard(samples), mostAtOnce / loudest);
  return samples.map((sample) => sample * gain);
}

function play(
  [at, pitch, lasts, glidesTo = pitch]: Note,
  instrument: Instrument,
  samples: Float64Array,
): void {
  const first = frequencyOf(pitch);
  const last = frequencyOf(glidesTo);
  const [begins, ends] = instrument.edges;
  // What is too high for the recording would come back as a wrong tone.
  const tones = instrument.tones.filter(([multiple]) => multiple * Math.max(first, last) < rate / 2);
  const start = Math.round(at * rate);
  const count = Math.floor(lasts * rate);
  let turns = 0;
  for (let index = 0; index < count; index++) {
    const time = index / rate;
    const edge = ramp(time / begins) * ramp((lasts - time) / ends);
    let sum = 0;
    for (const [multiple, level, fades] of tones) {
      sum += level * Math.exp(-time / fades) * Math.sin(2 * Math.PI * multiple * turns);
    }
    samples[start + index] = (samples[start + index] ?? 0) + edge * sum;
    turns += (first * (last / first) ** (time / lasts)) / rate;
  }
}

/** From 0 to 1 without a corner, which would click. */
const ramp = (share: number): number => (1 - Math.cos(Math.PI * Math.min(share, 1))) / 2;

/** How loud the loudest moment is on a small speaker, which hardly plays what is low. */
function heard(samples: Float64Array): number {
  const window = moment * rate;
  const power = new Float64Array(samples.length + 1);
  let low = 0;
  samples.forEach((sample, index) => {
    low += (sample - low) * 0.2;
    power[index + 1] = (power[index] ?? 0) + (sample - low) ** 2;
  });
  const within = power.map((sum, index) => sum - (power[index - window] ?? 0));
  return Math.sqrt(Math.max(...within) / window);
}

/** One byte a sample, as telephones write it: half the size, and on these sounds nobody hears the difference. */
function muLaw(sample: number): number {
  const size = Math.min(Math.round(Math.abs(sample) * 32_767), 32_635) + 132;
  const exponent = Math.floor(Math.log2(size)) - 7;
  return ~((sample < 0 ? 128 : 0) | (exponent << 4) | ((size >> (exponent + 3)) & 15)) & 255;
}

function wav(samples: Float64Array): Buffer {
  const header = Buffer.alloc(58);
  header.write('RIFF', 0);
  header.writeUInt32LE(50 + samples.length, 4);
  header.write('WAVEfmt ', 8);
  header.writeUInt32LE(18, 16);
  header.writeUInt16LE(7, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(rate, 24);
  header.writeUInt32LE(rate, 28);
  header.writeUInt16LE(1, 32);
  header.writeUInt16LE(8, 34);
  header.write('fact', 38);
  header.writeUInt32LE(4, 42);
  header.writeUInt32LE(samples.length, 46);
  header.write('data', 50);
  header.writeUInt32LE(samples.length, 54);
  return Buffer.concat([header, Buffer.from(Array.from(samples, muLaw))]);
}

const decibels = (level: number) => Math.round(200 * Math.log10(level)) / 10;

console.table(
  Object.fromEntries(
    Object.entries(sounds).map(([name, recipe]) => {
      const samples = record(recipe);
      const file = wav(samples);
      writeFileSync(new URL(`../src/ui/sounds/${name}.wav`, import.meta.url), file);
      const row = {
        ms: Math.round((samples.length / rate) * 1000),
        loudness: decibels(heard(samples)),
        peak: decibels(Math.max(...samples.map(Math.abs))),
        bytes: file.length,
      };
      return [name, row];
    }),
  ),
);
