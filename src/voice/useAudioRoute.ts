/*
 * Renders a component again on each emission of the shared controller's `changes`, until it
 * unmounts. The counter is needed because the returned controller is the same object each time.
 */
import { useEffect, useReducer } from 'react';
import { AudioRouteController } from './AudioRouteController.ts';

/** Where the sound goes, and whether it is cut. */
export function useAudioRoute(): Pick<AudioRouteController, 'route' | 'speakerOutputMuted'> {
  const [, lookAgain] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    const following = AudioRouteController.instance.changes.subscribe(lookAgain);
    return () => following.unsubscribe();
  }, []);
  return AudioRouteController.instance;
}
