import { createContext, useContext, useEffect, useEffectEvent } from 'react';
import { BackStops } from '../layout/BackStops.ts';

export const IsInFront = createContext(true);
export const WasOpenedByTheApp = createContext(false);

/** False while another page covers this one, and while it slides away. A sheet doesn't count. */
export const useIsInFront = (): boolean => useContext(IsInFront);

/** False where Forward, a reload or a link has led to this page: then it must not set anything off. */
export const useWasOpenedByTheApp = (): boolean => useContext(WasOpenedByTheApp);

/** A back stop that holds only while its page is in front. */
export function useBackStop(stop: () => boolean): void {
  const isInFront = useIsInFront();
  const offer = useEffectEvent(() => isInFront && stop());
  // It keeps its turn while covered: added anew, an outer stop would come before those opened inside it.
  useEffect(() => BackStops.add(() => offer()), []);
}
