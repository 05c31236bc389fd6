/**
 * Describes in Persian whether calls and notices get through.
 */
export const reach = {
  subtitle: 'رسیدن تماس‌ها و اعلان‌ها به شما',
} as const;
