/**
 * The question and two buttons shown before the app closes, for example through `t('exit.title')`.
 */
export const exit = {
  title: 'Exit app?',
  message: 'Are you sure you want to close the app?',
  cancel: 'Cancel',
  confirm: 'Exit',
} as const;
