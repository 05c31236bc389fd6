/**
 * Asks in Persian for a missing name, as auth.nameRequired.
 */
export const auth = {
  nameRequired: 'باید یک نام انتخاب کنید.',
} as const;
