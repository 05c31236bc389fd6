/** What the app's maker says about codes and versions. */
export interface Maker {
  /** Customer domains by panel code, beside those of the server's own branches. */
  panelCodes: Record<string, string>;
  maintenance: { on: boolean; title: string; message: string; back_by: string | null };
  update: {
    needed: boolean;
    must: boolean;
    version: string;
    build: number;
    notes: string;
    downloads: Download[];
  };
}

export interface Download {
  kind: 'store' | 'file';
  label: string;
  url: string;
  /** SHA-256 digests of the signing certificates whose installs this download can replace. */
  accepts?: string[];
}
