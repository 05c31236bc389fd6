import { basename } from 'node:path';
import type { HostWire } from './HostWire.ts';

/** The host's temporary folder, the apps that open what lies there, and what is saved to the photo library. */
export function files(wire: HostWire) {
  const folder = new Map<unknown, Buffer>();
  const phone = {
    /** What comes of opening a file. */
    opening: 'opened' as 'opened' | 'noApp' | 'denied',
    opened: [] as { name: string; bytes: Buffer }[],
    saved: [] as { name: string; bytes: Buffer; kind: unknown; album: unknown }[],
    at(path: unknown): { name: string; bytes: Buffer } {
      const bytes = folder.get(path);
      if (!bytes) throw new Error('No such file.');
      return { name: basename(String(path)), bytes };
    },
    /** Gives the new file's path. */
    put(name: string, bytes: Buffer): string {
      const path = `/cache/${folder.size + 1}/${name}`;
      folder.set(path, bytes);
      return path;
    },
  };
  wire.answer('corvane/files', {
    create: ({ name }) => phone.put(String(name), Buffer.alloc(0)),
    append({ path, data }) {
      folder.set(path, Buffer.concat([phone.at(path).bytes, Buffer.from(String(data), 'base64')]));
      return true;
    },
    open({ path }) {
      if (phone.opening === 'opened') phone.opened.push(phone.at(path));
      return phone.opening;
    },
    saveToLibrary({ path, kind, album }) {
      phone.saved.push({ ...phone.at(path), kind, album });
      return true;
    },
  });
  return phone;
}
