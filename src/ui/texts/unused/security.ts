/**
 * Tells in English why the app will not open.
 */
export const security = {
  blocked: 'Corvane cannot open on this device because it is not secure. Ask your manager what to do.',
} as const;
