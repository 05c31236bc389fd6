/**
 * Its key becomes reports.form.sending, with both dots kept.
 */
export const reports = {
  'form.sending': 'Sending…',
} as const;
