import { readFileSync } from 'node:fs';

/**
 * The practice server has no voice of its own, only these recordings, made with eSpeak NG. Whatever a text says,
 * `conversation` is "You have a new message." and `news` is "There is a new notice from your operator."
 */
export type RecordingName = 'conversation' | 'news' | 'fa' | 'en' | 'mixed';

export function recording(name: RecordingName): Buffer {
  return readFileSync(new URL(`recordings/${name}.m4a`, import.meta.url));
}
