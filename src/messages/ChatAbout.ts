import { readObject } from '../host/readers.ts';
import { textForm } from '../network/contractReaders.ts';
import { intAt, orNull } from './fields.ts';

/** What a conversation is, and how much was shared in it. */
export interface ChatAbout {
  readonly name: string;
  readonly about: string;
  readonly people: number;
  readonly shared: boolean;
  /** By kind: "pictures", "videos", "files", "links", "voice". */
  readonly counts: ReadonlyMap<string, number>;
}

export function readChatAbout(value: unknown): ChatAbout | null {
  return orNull(value, (json) => {
    const counts = readObject(json.counts) ?? {};
    return {
      name: textForm(json.name),
      about: textForm(json.about),
      people: intAt(json, 'people') ?? 0,
      shared: json.shared === true,
      counts: new Map(Object.keys(counts).map((kind) => [kind, intAt(counts, kind) ?? 0])),
    };
  });
}

export function countOf(about: ChatAbout, kind: string): number {
  return about.counts.get(kind) ?? 0;
}
