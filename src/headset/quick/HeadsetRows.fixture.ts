import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';

/**
 * The rows of a headset's presses: `HEADSETHOOK:D@300` is the call button going down at 300 ms, `talk_started@400` what
 * came of it.
 */
export function rowsOf(story: string): LiveDebugEvent[] {
  return story.split(' ').flatMap((word, index) => {
    const [, what = '', edge, at] = /^(\w+)(?::([DU]))?@(-?\d+)$/.exec(word) ?? [];
    if (!what) return [];
    const row = { seq: index + 1, t: Number(at), cat: 'headset', lvl: 'info', corr: null };
    if (!edge) return { ...row, name: 'press_outcome', data: { outcome: what } };
    const data = { key: `KEYCODE_${what}`, edge: edge === 'D' ? 'DOWN' : 'UP' };
    return { ...row, name: 'ingress', data };
  });
}
