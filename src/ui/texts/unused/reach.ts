/**
 * Describes in English whether calls and notices get through.
 */
export const reach = {
  subtitle: 'Whether calls and notices get through to you',
} as const;
