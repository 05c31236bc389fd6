/**
 * The message shown when a name is required but was not given.
 */
export const auth = {
  nameRequired: 'You must choose a name.',
} as const;
