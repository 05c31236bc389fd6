import { inAndroidHost } from './inAndroidHost.ts';

const paths = new WeakMap<Blob, string>();

const addressOf = (path: string) => `/phone-files/${encodeURIComponent(path)}`;

/** Files that the host has named by their path. Its web view serves them, since the host sends only texts. */
export const PhoneFiles = {
  /** Null when it can't be read. */
  async read(path: string, name = path.split('/').at(-1) ?? ''): Promise<File | null> {
    if (!inAndroidHost) return null;
    try {
      const answer = await fetch(addressOf(path), { cache: 'no-store' });
      if (!answer.ok) return null;
      const bytes = await answer.blob();
      const file = new File([bytes], name, { type: bytes.type });
      paths.set(file, path);
      return file;
    } catch {
      return null;
    }
  },

  /** Where the host finds a file that `read` gave. Null for any other. */
  pathOf: (file: Blob): string | null => paths.get(file) ?? null,

  /** For what the host wrote into its temporary folder. A file that was read from there stays readable. */
  async remove(path: string, readAs?: Blob | null): Promise<void> {
    if (readAs) paths.delete(readAs);
    if (inAndroidHost) await fetch(addressOf(path), { method: 'DELETE' }).catch(() => null);
  },
};
