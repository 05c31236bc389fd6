import type { RtpCapabilities, RtpParameters, TransportOptions } from 'mediasoup-client/types';
import { readList, readObject, readText } from '../../host/readers.ts';

/*
 * What the voice service says of a router and of the ends of a transport. Only the outlines are looked at here: the
 * media library checks the rest, and refuses what it can't use.
 */

export function readRtpCapabilities(value: unknown): RtpCapabilities | null {
  return isRtpCapabilities(value) ? value : null;
}

/**
 * The service passes on some words that each speaker's program chose. The media library writes them into one description
 * of all voices, and a space in the wrong place there makes it unreadable: nobody who comes afterwards would be heard.
 */
export function readRtpParameters(value: unknown): RtpParameters | null {
  if (!isRtpParameters(value)) return null;
  const codecs = value.codecs.map((codec) => ({ ...codec, parameters: plainWords(codec?.parameters) }));
  return { ...value, codecs, rtcp: plainWords(value.rtcp) };
}

/** Whether it is a voice, in a codec that this browser knows. */
export function isPlayable({ codecs: [sent] }: RtpParameters, { codecs = [] }: RtpCapabilities): boolean {
  return codecs.some(
    ({ kind, mimeType, preferredPayloadType, clockRate, channels = 1 }) =>
      kind === 'audio' &&
      mimeType.toLowerCase() === String(sent?.mimeType).toLowerCase() &&
      preferredPayloadType === sent?.payloadType &&
      clockRate === sent?.clockRate &&
      channels === (sent?.channels ?? 1),
  );
}

export function readTransportOptions(value: unknown): TransportOptions | null {
  return isTransportOptions(value) ? value : null;
}

/** Without the addresses that this browser refuses: with one of them, nobody would get onto a channel. */
export function readIceServers(value: unknown): RTCIceServer[] {
  const servers = readList(value).flatMap((entry) => {
    const { urls, username, credential } = readObject(entry) ?? {};
    const addresses = (Array.isArray(urls) ? urls : [urls]).flatMap((url) => readText(url)?.trim() || []);
    const account = { username: readText(username) ?? '', credential: readText(credential) ?? '' };
    return addresses.length > 0 ? [{ urls: addresses, ...account }] : [];
  });
  if (servers.length === 0) return [];
  // It never connects, and is asked about all of them: a page can't have many.
  const connection = new RTCPeerConnection();
  const usable = servers.flatMap((server) => {
    const urls = server.urls.filter((url) => takes(connection, { ...server, urls: [url] }));
    return urls.length > 0 ? [{ ...server, urls }] : [];
  });
  connection.close();
  return usable;
}

function takes(connection: RTCPeerConnection, server: RTCIceServer): boolean {
  try {
    connection.setConfiguration({ iceServers: [server] });
    return true;
  } catch {
    return false;
  }
}

/** Visible characters, but none that parts one word from the next. Some programs name a voice `{…}` or `ada@phone:5004`. */
const isPlain = (word: unknown) => /^[!-:<-~]{1,255}$/.test(String(word));
const plainWords = (json: unknown): Record<string, unknown> =>
  Object.fromEntries(Object.entries(readObject(json) ?? {}).filter((words) => words.every(isPlain)));
const hasCodecs = (value: unknown): boolean => Array.isArray(readObject(value)?.codecs);
const isRtpCapabilities = (value: unknown): value is RtpCapabilities => hasCodecs(value);
const isRtpParameters = (value: unknown): value is RtpParameters => hasCodecs(value);

function isTransportOptions(value: unknown): value is TransportOptions {
  const options = readObject(value);
  return (
    typeof options?.id === 'string' &&
    readObject(options.iceParameters) !== null &&
    Array.isArray(options.iceCandidates) &&
    readObject(options.dtlsParameters) !== null
  );
}
