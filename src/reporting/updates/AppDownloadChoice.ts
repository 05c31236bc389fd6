import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { type InstalledSigner, readDigests } from './InstalledSigner.ts';

/** One place to get a newer build. */
export interface AppDownloadChoice {
  /** "store" is a store's page; any other word is a direct download. */
  kind: string;
  label: string;
  url: string;
  /** Certificates whose installs this download can replace; none listed states nothing. */
  accepts: readonly string[];
}

/** Leads to a page, a file or the store, never to a script. Over plain http anybody could put in an app of their own. */
export const isDownloadLink = (url: string): boolean => /^(https|market):\/\//i.test(url);

export function readDownload(value: unknown): AppDownloadChoice | null {
  const json = readObject(value);
  if (!json) return null;
  const url = textForm(json.url).trim();
  const label = textForm(json.label).trim();
  if (!label || !isDownloadLink(url)) return null;
  return { kind: textForm(json.kind) || 'file', label, url, accepts: readDigests(json.accepts) };
}

export function downloadToJson({ kind, label, url, accepts }: AppDownloadChoice): object {
  return { kind, label, url, ...(accepts.length > 0 && { accepts }) };
}

/** Whether this download can install over the app as it is. */
export function reaches(download: AppDownloadChoice, signer: InstalledSigner): boolean {
  if (signer.kind === 'notAndroid') return true;
  if (signer.kind === 'unknown') return false;
  if (download.accepts.length > 0) return download.accepts.some((digest) => signer.current.includes(digest));
  return (download.kind === 'store') === (signer.kind === 'play');
}
