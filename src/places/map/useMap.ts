import { createContext, useContext } from 'react';
import type { MapEngine } from './MapEngine.ts';

export const ThisMap = createContext<MapEngine | null>(null);

/** For what is drawn inside a `SlippyMap`. */
export function useMap(): MapEngine {
  const map = useContext(ThisMap);
  if (!map) throw new Error('This belongs inside a map.');
  return map;
}
