import type { SharedPrefsStorageService } from '../storage/SharedPrefsStorageService.ts';

/** Without a store where another window has changed the account: it has seen to what is stored. */
type Forget = (store: SharedPrefsStorageService | null) => unknown;

const whatToForget: Forget[] = [];

/**
 * Whoever remembers something of the signed-in person beyond the account's own keys says here, once, how to forget
 * it. It happens at every sign-out and every change of account, in the order in which it was said.
 */
export function whenAnAccountLeaves(forget: Forget): void {
  whatToForget.push(forget);
}

export async function forgetTheAccount(store: SharedPrefsStorageService | null): Promise<void> {
  for (const forget of whatToForget) {
    try {
      await forget(store);
    } catch {
      // Who fails must keep neither the others from forgetting nor the person from signing out.
    }
  }
}
