import type { ChatAttachmentKind } from '../../../src/messages/ChatAttachment.ts';

/** A file that a message carries. A forwarded message shares it. */
export interface Upload {
  /** Not the message's id: a picture that is replaced gets a new one. */
  id: number;
  kind: ChatAttachmentKind;
  name: string;
  mime: string;
  bytes: Buffer;
  width: number;
  height: number;
  durationMs: number;
  levels: string;
  poster: Buffer | null;
  /** A video's small copy. */
  small: Buffer | null;
  /** A picture of a few pixels, as a `data:` address. */
  preview: string;
  allowSave: boolean;
  allowCapture: boolean;
  viewOnce: boolean;
  /** How long it lasts for a receiver after they have opened it; 0 for ever. */
  ttlSeconds: number;
  /** When each receiver first fetched it whole, by person id. */
  openedAt: Record<number, Date>;
}

export interface MediaStorage {
  lastId: number;
  /** How much each branch may keep, and how much the disk holds. 0 makes them full. */
  branchMb: number;
  serverMb: number;
  /** How fast files are served; 0 for at once. A change also holds for downloads under way. */
  bytesPerSecond: number;
}
