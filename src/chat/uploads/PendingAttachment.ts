import { clientKeyFor } from '../../messages/clientKeyFor.ts';
import { readableBytes } from '../../messages/readableBytes.ts';
import {
  type AttachmentFailure,
  attachmentErrorCanRetry,
  attachmentErrorMessage,
} from './AttachmentSendError.ts';
import type { OutgoingAttachment } from './sendAttachment.ts';

/** An attachment on its way. Once a video is prepared, `file` is its shrunk copy. */
export interface PendingAttachment extends Required<OutgoingAttachment> {
  readonly id: string;
  /** A video's, once it is known; otherwise 0. */
  readonly width: number;
  readonly height: number;
  /** How far a video's preparation has come, from 0 to 1. Null while none runs or waits. */
  readonly preparing: number | null;
  /** The first stretch of its progress belongs to the preparation. */
  readonly willPrepare: boolean;
  /** For a line. */
  readonly waits: boolean;
  readonly sentBytes: number;
  /** The server has it. */
  readonly arrived: boolean;
  /** Why it stopped. */
  readonly failure: AttachmentFailure | null;
  /** An earlier try had no answer. */
  readonly mayHaveArrived: boolean;
}

const preparationsShare = 0.35;

const fraction = (value: number) => Math.min(Math.max(value, 0), 1);

export const PendingAttachment = {
  of: (id: string, outgoing: OutgoingAttachment): PendingAttachment => ({
    ...{ body: '', groupKey: '', durationMs: 0, levels: '', poster: null, small: null },
    clientKey: clientKeyFor(id, 0),
    ...outgoing,
    id,
    width: 0,
    height: 0,
    preparing: null,
    willPrepare: false,
    waits: false,
    sentBytes: 0,
    arrived: false,
    failure: null,
    mayHaveArrived: false,
  }),

  /** From 0 to 1; null where nothing can be said. */
  progress({ preparing, willPrepare, arrived, sentBytes, file }: PendingAttachment): number | null {
    if (preparing !== null) return fraction(preparing) * preparationsShare;
    if (arrived) return 1;
    const share = willPrepare ? preparationsShare : 0;
    return file.size > 0 ? share + fraction(sentBytes / file.size) * (1 - share) : share || null;
  },

  progressLabel({ preparing, sentBytes, file }: PendingAttachment): string {
    if (preparing !== null || file.size === 0) return '';
    return `${readableBytes(sentBytes) || '0 B'} of ${readableBytes(file.size)}`;
  },

  /** Empty unless it has stopped. */
  message({ failure, kind, conversation }: PendingAttachment): string {
    const name = failure?.error === 'notTheirs' && 'name' in conversation && conversation.name;
    if (name) return `It was meant for ${name}.`;
    return failure ? attachmentErrorMessage(failure, kind) : '';
  },

  canRetry: ({ failure }: PendingAttachment): boolean =>
    failure !== null && attachmentErrorCanRetry(failure.error),
};
