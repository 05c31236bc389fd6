/*
 * Reads the picture or video of a message from loosely typed JSON into one fixed record. Missing
 * numbers become 0, and missing texts become empty or, for optional addresses, null. A protection
 * that is not a text ends the reading with an error, which costs the whole message when a list is
 * read.
 */
import { readText } from '../host/readers.ts';
import { type JsonObject, textForm, unreadable } from '../network/contractReaders.ts';
import { intAt } from './fields.ts';
import { fileNameFrom } from './fileNameFrom.ts';

export type MediaProtection = 'normal' | 'expiresOnOpen' | 'viewOnce';

/** The picture or the video of a message. */
export interface ChatMedia {
  readonly id: number;
  /** "image" or "video". */
  readonly kind: string;
  readonly name: string;
  readonly width: number;
  readonly height: number;
  readonly durationMs: number;
  readonly url: string;
  /**
   * Falls back to the full address when the server sends none or null; an empty text stays empty.
   */
  readonly thumbUrl: string;
  /** The size of a video's small copy. */
  readonly smallBytes: number;
  readonly smallUrl: string | null;
  readonly posterUrl: string | null;
  /** A tiny picture, drawn blurred while the real one loads. */
  readonly preview: string;
  readonly protection: MediaProtection;
  /**
   * Allowed unless the server sends a literal false, whereas mobileOnly needs a literal true.
   */
  readonly allowSave: boolean;
  readonly allowCapture: boolean;
  readonly mobileOnly: boolean;
  /** The server's code for why it will not hand this out. */
  readonly refused: string | null;
}

export function chatMediaFrom(json: JsonObject | null): ChatMedia | null {
  if (!json) return null;
  return {
    id: intAt(json, 'id') ?? 0,
    kind: textForm(json.kind ?? 'image'),
    name: fileNameFrom(json.name),
    width: intAt(json, 'width') ?? 0,
    height: intAt(json, 'height') ?? 0,
    durationMs: intAt(json, 'duration_ms') ?? 0,
    url: textForm(json.url),
    thumbUrl: textForm(json.thumb_url ?? json.url),
    smallBytes: intAt(json, 'small_bytes') ?? 0,
    smallUrl: textForm(json.small_url) || null,
    posterUrl: textForm(json.poster_url) || null,
    preview: textForm(json.preview),
    protection: protectionFrom(json.protection),
    allowSave: json.allow_save !== false,
    allowCapture: json.allow_capture !== false,
    mobileOnly: json.mobile_only === true,
    refused: textForm(json.refused) || null,
  };
}

/**
 * An address whose size is missing, and so reads as 0, does not count.
 */
export function hasSmall(media: ChatMedia): boolean {
  return media.smallUrl !== null && media.smallBytes > 0;
}

/**
 * Missing, null and unknown words read as normal, while a number such as 1 is refused.
 */
function protectionFrom(value: unknown): MediaProtection {
  const word = readText(value ?? '') ?? unreadable('protection must be a text.');
  if (word === 'expires_on_open') return 'expiresOnOpen';
  return word === 'view_once' ? 'viewOnce' : 'normal';
}
