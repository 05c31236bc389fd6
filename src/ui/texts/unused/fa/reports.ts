/**
 * Shows in Persian that a report is being sent.
 */
export const reports = {
  'form.sending': 'در حال ارسال…',
} as const;
