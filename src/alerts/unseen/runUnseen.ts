/*
 * Fetches the host's task and opens the store side by side, then awaits the handler for that kind
 * of task.
 */
import { unseenPageChannel } from '../../host/channels/unseenPageChannel.ts';
import { callNoticePressedInBackground } from './callNoticePressedInBackground.ts';
import { callWatchOnStart } from './callWatchOnStart.ts';
import { openWithoutTheApp } from './openWithoutTheApp.ts';
import { phoneWasWoken } from './phoneWasWoken.ts';

/** Does the one thing that the host has opened this page for. */
export async function runUnseen(): Promise<void> {
  try {
    const [task, store] = await Promise.all([unseenPageChannel.task(), openWithoutTheApp()]);
    if (task?.kind === 'watch') await callWatchOnStart(store);
    if (task?.kind === 'push') await phoneWasWoken(task.data, store);
    if (task?.kind === 'press') await callNoticePressedInBackground(task, store);
  } finally {
    // Reached also when a handler throws or no task came. It must follow the awaited work, which
    // needs the page open.
    await unseenPageChannel.done();
  }
}
