/**
 * Keeps the name in Latin letters, which everyText.test.ts expressly allows.
 */
export const app = {
  title: 'Corvane',
} as const;
