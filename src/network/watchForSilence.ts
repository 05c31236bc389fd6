/** A large answer may take any time, as long as it keeps coming: the signal says that nothing came for so long. */
export function watchForSilence(patience: number) {
  const silence = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = () => clearTimeout(timer);
  const heard = () => {
    end();
    timer = setTimeout(() => silence.abort(), patience);
  };
  heard();
  return { signal: silence.signal, heard, end };
}
