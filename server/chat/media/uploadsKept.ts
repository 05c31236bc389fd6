import type { Chat, Message } from '../records.ts';
import type { Upload } from './records.ts';

/** Gives it an id, and the usual terms where it names none. */
export function newUpload(
  { storage }: Chat,
  given: Pick<Upload, 'kind' | 'name' | 'mime' | 'bytes'> & Partial<Upload>,
): Upload {
  return {
    ...{ width: 0, height: 0, durationMs: 0, levels: '', poster: null, small: null, preview: '' },
    ...{ allowSave: true, allowCapture: true, viewOnce: false, ttlSeconds: 0, openedAt: {} },
    ...given,
    id: ++storage.lastId,
  };
}

export function uploadOf({ content }: Pick<Message, 'content'>): Upload | undefined {
  return 'upload' in content ? content.upload : undefined;
}

export const disappears = ({ viewOnce, ttlSeconds }: Upload) => viewOnce || ttlSeconds > 0;

/** A browser can't keep anybody from saving or capturing what it shows. */
export const isForPhonesOnly = (upload: Upload) => disappears(upload) || !upload.allowCapture;

export const mayBeKept = (upload?: Upload) => !upload || (upload.allowSave && !disappears(upload));
