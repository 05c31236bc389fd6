import type { AccountLeaving } from './AccountLeaving.ts';

type Listener = (leaving: AccountLeaving) => Promise<void>;

let told: Listener | null = null;

/**
 * The app says once who hears of every account that goes. The listener is called after the account's visit has
 * ended, and is awaited before the next one begins.
 */
export function tellOfLeavings(listener: Listener): void {
  told = listener;
}

/** For the account's own code. A listener that fails keeps nobody signed in. */
export async function announceLeaving(leaving: AccountLeaving): Promise<void> {
  await told?.(leaving).catch(console.error);
}
