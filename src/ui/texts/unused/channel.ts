/**
 * Reports in English on joining a channel, including two failures.
 */
export const channel = {
  joinTimeout: 'Joining channel timed out. Please try again.',
  joinFailed: 'Could not join channel. Please try again.',
  joining: 'Joining...',
} as const;
