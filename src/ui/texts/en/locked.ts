/**
 * Tells people what works without unlocking; the two exceptions it names must match what the lock
 * screen really allows.
 */
export const locked = {
  title: 'Unlock your phone',
  body: 'A call can be answered, and a channel request accepted, without unlocking. Everything else waits until you do.',
} as const;
