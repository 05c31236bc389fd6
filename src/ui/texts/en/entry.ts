export const entry = {
  maintenanceFallback: 'The service is closed for a moment. Try again in a few minutes.',
} as const;
