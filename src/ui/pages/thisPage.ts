import { createContext, useContext, useEffect, useEffectEvent } from 'react';
import { BackStops } from '../layout/BackStops.ts';

export const IsInFront = createContext(true);

/** False while another page covers this one, and while it slides away. A sheet doesn't count. */
export const useIsInFront = (): boolean => useContext(IsInFront);

/** A back stop that holds only while its page is in front. */
export function useBackStop(stop: () => boolean): void {
  const isInFront = useIsInFront();
  const offer = useEffectEvent(() => isInFront && stop());
  // It keeps its turn while covered: added anew, an outer stop would come before those opened inside it.
  useEffect(() => BackStops.add(() => offer()), []);
}
