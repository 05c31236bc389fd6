import axios, { type AxiosProgressEvent, type AxiosResponse, isAxiosError } from 'axios';
import { readJson } from '../../host/readers.ts';
import { whatCameBack } from '../../network/ServerAnswer.ts';
import { type Transfer, TransferTurns } from '../../network/TransferTurns.ts';
import { watchForSilence } from '../../network/watchForSilence.ts';
import { prefs, type SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { AccountVisit } from '../visit/AccountVisit.ts';
import { CustomerApiClient } from './CustomerApiClient.ts';
import { NamesTheBranch } from './NamesTheBranch.ts';
import { SessionOnARequest } from './SessionOnARequest.ts';

export type FetchedMedia =
  /** The whole of it, which may be empty. Its type is never the server's word. */
  | { readonly kind: 'fetched'; readonly bytes: Blob }
  /** By the server, with its code for why. */
  | { readonly kind: 'refused'; readonly code: string | null }
  /** Without an answer of the server, or because it can't just now. Then it may name a code too. */
  | { readonly kind: 'failed'; readonly code?: string }
  /** It is larger than the caller wants. */
  | { readonly kind: 'tooLarge' }
  /** By the caller's signal, because the account has gone, or because nobody wanted it when its turn came. */
  | { readonly kind: 'stopped' };

export interface MediaProgress {
  readonly got: number;
  /** 0 when the server does not say. */
  readonly total: number;
  soFar(): Blob;
}

export interface MediaRequest {
  /** Whose it is; by default the current visit's. */
  visit?: AccountVisit | null;
  signal?: AbortSignal;
  size?: Transfer['size'];
  canWait?: Transfer['canWait'];
  /** Asked when its turn has come. */
  isWanted?: () => boolean;
  /** In bytes. What turns out to be larger is not fetched to its end. */
  largest?: number;
  /** How many milliseconds may pass without a byte, once its turn has come. */
  patience?: number;
  onProgress?: (progress: MediaProgress) => void;
  /** The browser may keep it, where the server allows that. Nothing else that a person receives outlasts their sign-out. */
  mayStay?: boolean;
  /** Of a file that somebody has sent, which may be a page itself. Any other page comes from something in between. */
  name?: string | undefined;
  store?: SharedPrefsStorageService;
}

/**
 * Fetches a picture, a video, a voice note or a file, by a whole address or a path below the customer API. It never
 * throws. The session goes in a header, and to the customer's server only.
 */
export async function fetchMedia(address: string, request: MediaRequest = {}): Promise<FetchedMedia> {
  const { visit = AccountVisit.current.value, size = 'medium', canWait, isWanted } = request;
  const stop = AbortSignal.any([visit?.signal, request.signal].filter((one) => one !== undefined));
  const transfer: Transfer = { way: 'down', size, ...(canWait && { canWait }) };
  const answer = await TransferTurns.instance.take(transfer, stop, async (makesWay) => {
    if (isWanted?.() === false) return null;
    const fetched = await fetchNow(address, request, AbortSignal.any([stop, makesWay]));
    if (fetched.kind === 'stopped') makesWay.throwIfAborted();
    return fetched;
  });
  return answer ?? { kind: 'stopped' };
}

async function fetchNow(address: string, request: MediaRequest, stop: AbortSignal): Promise<FetchedMedia> {
  const { patience = 45_000, onProgress, largest = Number.POSITIVE_INFINITY } = request;
  const silence = watchForSilence(patience);
  const tooLarge = new AbortController();
  try {
    const signal = AbortSignal.any([stop, silence.signal, tooLarge.signal]);
    const answer = await get(address, signal, request, ({ loaded, total = loaded }) => {
      silence.heard();
      if (total > largest) tooLarge.abort();
    });
    if (answer.status !== 200) return await refusalIn(answer);
    const isPage = /^text\/html\b/i.test(String(answer.headers['content-type']));
    if (isPage && !/\.html?$/i.test(request.name ?? '')) return { kind: 'failed' };
    const bytes = onProgress
      ? await pieceByPiece(answer, (progress) => {
          silence.heard();
          if (!stop.aborted) onProgress(progress);
        })
      : new Blob([answer.data], { type: looksLikeADrawing(answer.data) ? 'image/svg+xml' : '' });
    if (stop.aborted) return { kind: 'stopped' };
    return bytes.size > largest ? { kind: 'tooLarge' } : { kind: 'fetched', bytes };
  } catch (error) {
    if (stop.aborted) return { kind: 'stopped' };
    if (tooLarge.signal.aborted) return { kind: 'tooLarge' };
    return isAxiosError(error) && error.response ? await refusalIn(error.response) : { kind: 'failed' };
  } finally {
    silence.end();
  }
}

async function get(
  url: string,
  signal: AbortSignal,
  { onProgress, mayStay, store = prefs() }: MediaRequest,
  heard: (progress: AxiosProgressEvent) => void,
) {
  const http = CustomerApiClient.instance.dioFor(store);
  const { baseURL = '' } = http.defaults;
  const address = axios.getUri({ baseURL, url });
  const session = await SessionOnARequest.headersNow(address, store);
  if (!session.Authorization && NamesTheBranch.isForTheCustomerServer(address, baseURL))
    throw new Error('not signed in');
  return http.get(url, {
    signal,
    timeout: 0,
    headers: { Accept: '*/*', ...session },
    ...(mayStay && { fetchOptions: { cache: 'default' } }),
    ...(onProgress ? { responseType: 'stream' } : { responseType: 'arraybuffer', onDownloadProgress: heard }),
  });
}

async function pieceByPiece(
  { data, headers }: AxiosResponse<ReadableStream<Uint8Array<ArrayBuffer>>>,
  tell: (progress: MediaProgress) => void,
): Promise<Blob> {
  const total = Number(headers['content-length']) || 0;
  // As blobs, the pieces leave the page's memory.
  const pieces: Blob[] = [];
  const soFar = () => new Blob(pieces);
  const reader = data.getReader();
  let got = 0;
  for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
    pieces.push(new Blob([piece.value]));
    got += piece.value.length;
    tell({ got, total, soFar });
  }
  return soFar();
}

async function refusalIn(response: AxiosResponse): Promise<FetchedMedia> {
  const body = await new Response(response.data).text().catch(() => '');
  const code = /"code"[^"]*"([^"]*)"/.exec(body)?.[1] ?? null;
  const { kind } = whatCameBack({ response: { ...response, data: readJson(body) ?? body } });
  return kind === 'answered' ? { kind: 'refused', code } : { kind: 'failed', ...(code && { code }) };
}

/** Ready-made pictures are drawings, whatever the server calls them. An image shows them only under their own type. */
function looksLikeADrawing(picture: ArrayBuffer): boolean {
  return new TextDecoder().decode(picture.slice(0, 256)).includes('<svg');
}
