import type { HostWire } from './HostWire.ts';

/** The app's entry in the list of recent apps. */
export function appTask(wire: HostWire) {
  const task = {
    isInTheBackground: false,
    watched: false,
    sweptAway: [] as number[],
    /** Only notes it: the test closes or reloads the page. */
    sweepAway(at = Date.now()) {
      if (task.watched) task.sweptAway.push(at);
    },
  };
  const watch = (watched: boolean) => () => {
    task.watched = watched;
    return true;
  };
  wire.answer('corvane/app_task', {
    moveToBackground() {
      task.isInTheBackground = true;
      return true;
    },
    watchForLeaving: watch(true),
    stopWatchingForLeaving: watch(false),
    takeSweptAway: () => task.sweptAway.splice(0),
  });
  return task;
}
