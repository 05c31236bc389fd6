/** For tests: gives the page an empty private file system. Its files are in the map, by their paths. */
export function memoryFiles(): Map<string, File> {
  const files = new Map<string, File>();
  // The added slashes let `/a` match `/a` and `/a/b.txt`, but not `/ab.txt`.
  const below = (path: string) => [...files.keys()].filter((one) => `${one}/`.startsWith(`${path}/`));
  const fileAt = (path: string, name: string) => ({
    getFile: async () => files.get(path),
    async createWritable() {
      // The pieces replace the whole content on `close`. Until then, readers get the old file.
      const pieces: BlobPart[] = [];
      return {
        write: (piece: BlobPart) => void pieces.push(piece),
        close: () => void files.set(path, new File(pieces, name)),
      };
    },
  });
  const folderAt = (path: string) => ({
    // Folders exist only as parts of file paths, so asking for one succeeds and adds nothing to
    // the map.
    getDirectoryHandle: async (name: string) => folderAt(`${path}/${name}`),
    async getFileHandle(name: string, { create = false } = {}) {
      if (!files.has(`${path}/${name}`)) {
        if (!create) throw new DOMException(name, 'NotFoundError');
        files.set(`${path}/${name}`, new File([], name));
      }
      return fileAt(`${path}/${name}`, name);
    },
    // Below `/a`, the path `/a/b/c.txt` becomes `b/c.txt`, then `b`. The set drops repeats.
    keys: () => new Set(below(path).map((one) => one.slice(path.length + 1).replace(/\/.*/, ''))),
    async removeEntry(name: string) {
      for (const one of below(`${path}/${name}`)) files.delete(one);
    },
  });
  const value = { getDirectory: async () => folderAt('') };
  // Configurable, so that a later call can define it again.
  Object.defineProperty(navigator, 'storage', { value, configurable: true });
  return files;
}
