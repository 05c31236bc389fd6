import { useSyncExternalStore } from 'react';
import { Doing } from './Doing.ts';
import { type Newcomer, type Turn, turnOf } from './turnOf.ts';

export const useTurnOf = (newcomer: Newcomer): Turn => useSyncExternalStore(follow, () => turnOf(newcomer));

function follow(changed: () => void): () => void {
  const following = Doing.changes.subscribe(changed);
  return () => following.unsubscribe();
}
