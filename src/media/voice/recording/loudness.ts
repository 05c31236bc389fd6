/** The loudness of a signal at full scale. Silence is 0. */
export const fullLoudness = 66;

export function loudnessFromDbfs(dbfs: number): number {
  return Number.isFinite(dbfs) ? Math.min(Math.max(dbfs + fullLoudness, 0), 100) : 0;
}

/** Takes sound as it comes, and tells the loudness of the peak in each tenth of a second. */
export function loudnessMeter(tell: (loudness: number) => void) {
  let peak = 0;
  let counted = 0;
  return (samples: Float32Array, sampleRate: number): void => {
    for (const sample of samples) {
      peak = Math.max(peak, Math.abs(sample));
      if (++counted < sampleRate / 10) continue;
      tell(loudnessFromDbfs(20 * Math.log10(peak)));
      peak = 0;
      counted = 0;
    }
  };
}
