import { readObject } from '../host/readers.ts';
import { parseInteger, textForm } from '../network/contractReaders.ts';
import { fileNameFrom } from './fileNameFrom.ts';

const kinds = ['image', 'video', 'file', 'voice'] as const;

/** Also the word on the wire, and the name of the file's part in an upload. */
export type ChatAttachmentKind = (typeof kinds)[number];

/** Apps write 56. */
const mostLevels = 500;

export interface ChatAttachment {
  readonly kind: ChatAttachmentKind;
  readonly mime: string;
  readonly bytes: number;
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly durationMs: number;
  readonly hasPoster: boolean;
  /** False for a file that may only be viewed. */
  readonly canDownload: boolean;
  /** The level bars of a voice note, as its sender wrote them. */
  readonly levels: string;
}

export function readChatAttachment(value: unknown): ChatAttachment | null {
  const json = readObject(value) ?? {};
  const kind = kinds.find((word) => word === json.kind);
  if (!kind) return null;
  const whole = (key: string) => parseInteger(textForm(json[key])) ?? 0;
  return {
    kind,
    mime: textForm(json.mime),
    bytes: whole('bytes'),
    name: fileNameFrom(json.name),
    width: whole('width'),
    height: whole('height'),
    durationMs: whole('duration_ms'),
    hasPoster: json.has_poster === true,
    canDownload: json.can_download !== false,
    levels: textForm(json.levels).slice(0, mostLevels),
  };
}

const capsMb: Record<ChatAttachmentKind, { usual: number; ceiling: number }> = {
  image: { usual: 25, ceiling: 200 },
  video: { usual: 64, ceiling: 200 },
  file: { usual: 32, ceiling: 200 },
  voice: { usual: 10, ceiling: 10 },
};

/** How large a file of this kind may be. A server without a limit of its own says 0. */
export function capMb(kind: ChatAttachmentKind, serverLimitMb: number): number {
  const { usual, ceiling } = capsMb[kind];
  return serverLimitMb > 0 ? Math.min(serverLimitMb, ceiling) : usual;
}

/** "0:07", "1:02:05"; nothing for a length that is not known. */
export function readableDuration(durationMs: number): string {
  if (durationMs < 1) return '';
  const two = (part: number) => String(part % 60).padStart(2, '0');
  const seconds = Math.trunc(durationMs / 1000);
  const minutes = Math.trunc(seconds / 60);
  if (minutes < 60) return `${minutes}:${two(seconds)}`;
  return `${Math.trunc(minutes / 60)}:${two(minutes)}:${two(seconds)}`;
}
