import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';

/** The rows of a headset's key edges: `HEADSETHOOK:D@300` is the call button going down at 300 ms. */
export function rowsOf(edges: string): LiveDebugEvent[] {
  return edges.split(' ').flatMap((word, index) => {
    const [, key, edge, at] = /^(\w+):([DU])@(\d+)$/.exec(word) ?? [];
    if (!key) return [];
    const data = { key: `KEYCODE_${key}`, edge: edge === 'D' ? 'DOWN' : 'UP' };
    return { seq: index + 1, t: Number(at), cat: 'headset', name: 'ingress', lvl: 'info', corr: null, data };
  });
}
