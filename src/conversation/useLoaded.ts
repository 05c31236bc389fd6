import { useEffect, useEffectEvent, useState } from 'react';

/** Asks once. Undefined until the answer has come. */
export function useLoaded<T>(load: () => Promise<T>): T | undefined {
  const [answer, setAnswer] = useState<T>();
  const ask = useEffectEvent(load);
  useEffect(() => void ask().then(setAnswer), []);
  return answer;
}
