import { readFileSync } from 'node:fs';
import type { Chat } from '../records.ts';
import type { Upload } from './records.ts';
import { newUpload } from './uploadsKept.ts';

const picture = { kind: 'image', mime: 'image/jpeg' } as const;

/** Small real files, made for this project. The clip and the note hold four seconds of a 440 Hz tone. */
export const samples = {
  'ridge.jpg': { ...picture, width: 960, height: 720 },
  'ford.jpg': { ...picture, width: 960, height: 540 },
  'hut.jpg': { ...picture, width: 600, height: 800 },
  'clip.mp4': { kind: 'video', mime: 'video/mp4', width: 480, height: 270, durationMs: 4000 },
  'note.m4a': {
    kind: 'voice',
    mime: 'audio/mp4',
    durationMs: 4000,
    levels: '689974335'.repeat(7).slice(0, 56),
  },
  'kit-list.txt': { kind: 'file', mime: 'text/plain' },
} as const;

export type SampleName = keyof typeof samples;

/** `clip.jpg` is the clip's poster. */
export function sample(name: SampleName | 'clip.jpg'): Buffer {
  return readFileSync(new URL(`samples/${name}`, import.meta.url));
}

export function sampleUpload(chat: Chat, name: SampleName): Upload {
  const poster = name === 'clip.mp4' ? sample('clip.jpg') : null;
  return newUpload(chat, { ...samples[name], name, bytes: sample(name), poster });
}
