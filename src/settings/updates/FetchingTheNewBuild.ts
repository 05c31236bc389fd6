import axios from 'axios';
import { BehaviorSubject } from 'rxjs';
import { filesChannel } from '../../host/channels/filesChannel.ts';
import { readUrl } from '../../host/readers.ts';
import { TransferTurns } from '../../network/TransferTurns.ts';

type FetchStanding = 'idle' | 'fetching' | 'fetched' | 'failed';

interface FetchState {
  readonly standing: FetchStanding;
  readonly received: number;
  /** 0 while the server has not told the size. */
  readonly total: number;
  readonly error: string;
  readonly filePath: string;
}

const idle: FetchState = { standing: 'idle', received: 0, total: 0, error: '', filePath: '' };

/** Brings a newer build into the phone's temporary folder. The system checks its signature and asks before it installs. */
export class FetchingTheNewBuild {
  readonly state = new BehaviorSubject(idle);
  /** Its own, so that the session never travels to the download's host. */
  private readonly client = axios.create();
  private underWay: AbortController | null = null;

  /** Never fails. */
  async fetch(address: string): Promise<void> {
    if (this.underWay) return;
    const url = readUrl(address);
    if (url?.protocol !== 'https:') return this.failed('That address could not be read.');

    this.underWay = new AbortController();
    const { signal } = this.underWay;
    this.state.next({ ...idle, standing: 'fetching' });
    const filePath = await TransferTurns.instance
      .take({ way: 'down', size: 'long', canWait: () => true }, signal, (makesWay) =>
        this.download(url, AbortSignal.any([signal, makesWay])),
      )
      .catch(() => null);
    // After a stop, the next download may have begun.
    if (signal.aborted) return;
    this.underWay = null;
    if (filePath) this.state.next({ ...this.state.value, standing: 'fetched', filePath });
    else this.failed('The download stopped. Check the connection and try again.');
  }

  /** Whether the system has opened the file. */
  async install(): Promise<boolean> {
    const { filePath } = this.state.value;
    return filePath !== '' && (await filesChannel.open(filePath)) === 'opened';
  }

  stop(): void {
    if (!this.underWay) return;
    this.underWay.abort();
    this.underWay = null;
    this.state.next(idle);
  }

  private async download(url: URL, signal: AbortSignal): Promise<string | null> {
    const { data } = await this.client.get<Blob>(url.href, {
      responseType: 'blob',
      signal,
      onDownloadProgress: ({ loaded, total = 0 }) => {
        if (!signal.aborted) this.state.next({ ...this.state.value, received: loaded, total });
      },
    });
    return filesChannel.handOver(data, nameFrom(url));
  }

  private failed(error: string): void {
    this.state.next({ ...idle, standing: 'failed', error });
  }
}

function nameFrom({ pathname }: URL): string {
  const name = decoded(pathname.split('/').at(-1) ?? '');
  const isUsable = name.includes('.') && name.length <= 120 && !/[\\/]|^\.\.?$/.test(name);
  return isUsable ? name : 'corvane-windows.zip';
}

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return '';
  }
}
