import type { HostWire } from './HostWire.ts';

/** Android's sheet of apps to share to. */
export function shareSheet(wire: HostWire, fileAt: (path: unknown) => { name: string; bytes: Buffer }) {
  const sheet = {
    /** False for a person who closes it again. */
    picksAnApp: true,
    shared: [] as unknown[],
    sharedFiles: [] as { name: string; bytes: Buffer }[],
  };
  wire.answer('corvane/share', {
    share({ text, path }) {
      if (sheet.picksAnApp && path) sheet.sharedFiles.push(fileAt(path));
      if (sheet.picksAnApp) sheet.shared.push(text);
      return sheet.picksAnApp;
    },
  });
  return sheet;
}
