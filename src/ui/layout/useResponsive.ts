/*
 * Hands components the window's measures and draws them anew after a resize that changed any.
 * `useSyncExternalStore` compares snapshots by identity, so `measure` gives back the object in
 * `latest` until width, height or text scale differs. A new object at each call would make React
 * draw without end.
 */
import { useSyncExternalStore } from 'react';
import { AppResponsive } from './AppResponsive.ts';

/** The window's measures; the component is drawn anew when they change. */
export const useResponsive = (): AppResponsive => useSyncExternalStore(subscribe, measure);

let latest: AppResponsive | undefined;

function measure(): AppResponsive {
  const now = AppResponsive.of();
  if (!latest || !sameMeasures(latest, now)) latest = now;
  return latest;
}

export const sameMeasures = (a: AppResponsive, b: AppResponsive): boolean =>
  a.width === b.width && a.height === b.height && a.textScale === b.textScale;

function subscribe(changed: () => void): () => void {
  window.addEventListener('resize', changed);
  return () => window.removeEventListener('resize', changed);
}
