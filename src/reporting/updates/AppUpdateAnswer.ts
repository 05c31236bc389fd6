import { readList, readObject } from '../../host/readers.ts';
import { buildSettings } from '../../network/buildSettings.ts';
import { optionalDateTime, parseInteger, textForm } from '../../network/contractReaders.ts';
import { type AppDownloadChoice, downloadToJson, reaches, readDownload } from './AppDownloadChoice.ts';
import type { InstalledSigner } from './InstalledSigner.ts';

/** `open`: nothing to say. `offerUpdate` may be passed by; `mustUpdate` and `closed` stop the app. */
export type AppGate = 'open' | 'offerUpdate' | 'mustUpdate' | 'closed';

interface Fields {
  closed: boolean;
  title: string;
  message: string;
  backBy: Date | null;
  needed: boolean;
  must: boolean;
  version: string;
  build: number;
  notes: string;
  downloads: readonly AppDownloadChoice[];
  /** Read from the maker's host just now, not remembered. */
  heardNow: boolean;
  /** The installed signer, when it is none we know. */
  signerNote: string;
}

const nothing: Fields = {
  closed: false,
  title: '',
  message: '',
  backBy: null,
  needed: false,
  must: false,
  version: '',
  build: 0,
  notes: '',
  downloads: [],
  heardNow: false,
  signerNote: '',
};

/** What the maker's host said about this version: may it open, and is there a newer one. */
export class AppUpdateAnswer {
  static readonly empty = new AppUpdateAnswer({});

  readonly fields: Readonly<Fields>;

  constructor(fields: Partial<Fields>) {
    this.fields = { ...nothing, ...fields };
  }

  static fromServer(body: unknown): AppUpdateAnswer {
    const data = readObject(readObject(body)?.data);
    if (!data) return AppUpdateAnswer.empty;
    const maintenance = readObject(data.maintenance) ?? {};
    return new AppUpdateAnswer({
      ...readUpdate(readObject(data.update) ?? {}),
      closed: maintenance.on === true,
      title: textForm(maintenance.title),
      message: textForm(maintenance.message),
      backBy: optionalDateTime(maintenance, 'back_by'),
      heardNow: true,
    });
  }

  /** Maintenance is not remembered: an old answer never closes the app. */
  static fromRemembered(text: string | null): AppUpdateAnswer {
    try {
      const json = readObject(JSON.parse(text ?? ''));
      return json ? new AppUpdateAnswer(readUpdate(json)) : AppUpdateAnswer.empty;
    } catch {
      return AppUpdateAnswer.empty;
    }
  }

  get remembered(): string {
    const { needed, must, version, build, notes, downloads } = this.fields;
    return JSON.stringify({ needed, must, version, build, notes, downloads: downloads.map(downloadToJson) });
  }

  /** A remembered update may have been installed since. */
  reconsideredFor(version: string, build: number): AppUpdateAnswer {
    const { needed, version: offered, build: offeredBuild } = this.fields;
    return needed && !isNewer(offered, offeredBuild, version, build) ? AppUpdateAnswer.empty : this;
  }

  /** Keeps the downloads that can install over this app; an update that nobody can install is never required. */
  forThisInstall(signer: InstalledSigner): AppUpdateAnswer {
    if (signer.kind === 'notAndroid' || !this.fields.needed) return this;
    const fitting = this.fields.downloads.filter((download) => reaches(download, signer));
    const downloads = fitting.length === 0 && signer.kind === 'play' ? [storePage()] : fitting;
    return new AppUpdateAnswer({
      ...this.fields,
      downloads,
      must: this.fields.must && downloads.length > 0,
      signerNote: signer.kind === 'unknown' ? signer.shortForm : '',
    });
  }

  get gate(): AppGate {
    const { closed, needed, must } = this.fields;
    if (closed) return 'closed';
    if (!needed) return 'open';
    return must ? 'mustUpdate' : 'offerUpdate';
  }

  get hasSomethingToSay(): boolean {
    return this.gate !== 'open';
  }

  get stopsTheApp(): boolean {
    return this.gate === 'closed' || this.gate === 'mustUpdate';
  }
}

function storePage(): AppDownloadChoice {
  const { storePageUrl, storeSigningDigest } = buildSettings;
  return { kind: 'store', label: 'Google Play', url: storePageUrl, accepts: [storeSigningDigest] };
}

function readUpdate(json: Record<string, unknown>): Partial<Fields> {
  return {
    needed: json.needed === true,
    must: json.must === true,
    version: textForm(json.version),
    build: parseInteger(textForm(json.build)) ?? 0,
    notes: textForm(json.notes),
    downloads: readList(json.downloads)
      .map(readDownload)
      .filter((download) => download !== null),
  };
}

/** The first run of digits of each of the first three pieces: 1.5.4+66 is 1, 5, 4. */
export function versionParts(version: string): [number, number, number] {
  const pieces = version.trim().split('.');
  const part = (index: number) => Number(/\d+/.exec(pieces[index] ?? '')?.[0] ?? 0);
  return [part(0), part(1), part(2)];
}

function isNewer(offered: string, offeredBuild: number, installed: string, installedBuild: number): boolean {
  const ours = versionParts(installed);
  const difference = versionParts(offered)
    .map((part, index) => part - (ours[index] ?? 0))
    .find((one) => one !== 0);
  return (difference ?? offeredBuild - installedBuild) > 0;
}
