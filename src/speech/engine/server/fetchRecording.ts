import { fetchMedia } from '../../../account/requests/fetchMedia.ts';
import type { SharedPrefsStorageService as Store } from '../../../storage/SharedPrefsStorageService.ts';

/** Its bytes, or the server's code for why there are none: "not_had" where it gave no code. */
export type Recording = Blob | { readonly refused: string };

/** It never throws, and asks nothing while nobody is signed in. */
export async function fetchRecording(
  address: string,
  request: { store: Store; patience: number; signal?: AbortSignal },
): Promise<Recording> {
  const answer = await fetchMedia(address, { ...request, size: 'small' });
  if (answer.kind === 'fetched' && answer.bytes.size > 0) return answer.bytes;
  return { refused: ('code' in answer && answer.code) || 'not_had' };
}
