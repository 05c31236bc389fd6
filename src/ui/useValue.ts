import { useCallback, useSyncExternalStore } from 'react';
import type { BehaviorSubject, Observable } from 'rxjs';
import { TheAnswerComesFirst } from './TheAnswerComesFirst.ts';

/** Reads an observable value in a component and follows its changes. */
export function useValue<T>(subject: BehaviorSubject<T>): T {
  const subscribe = useCallback((changed: () => void) => follow(subject, changed), [subject]);
  return useSyncExternalStore(subscribe, () => subject.value);
}

/** Tells a component of changes as soon as they may be drawn. */
export function follow(changes: Observable<unknown>, changed: () => void): () => void {
  const subscription = changes.subscribe(() => TheAnswerComesFirst.afterwards(changed));
  return () => subscription.unsubscribe();
}
