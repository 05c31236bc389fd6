import type { HostWire } from './HostWire.ts';

/** Android's sheet of apps to share to. */
export function shareSheet(wire: HostWire) {
  const sheet = {
    /** False for a person who closes it again. */
    picksAnApp: true,
    shared: [] as unknown[],
  };
  wire.answer('corvane/share', {
    share({ text }) {
      if (sheet.picksAnApp) sheet.shared.push(text);
      return sheet.picksAnApp;
    },
  });
  return sheet;
}
