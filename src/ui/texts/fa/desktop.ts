/**
 * Its 'update.ready' becomes desktop.update.ready, apart from the area update.
 */
export const desktop = {
  'update.ready': 'نسخه {version} دانلود شد',
  talkTooltip: 'برای صحبت، این دکمه یا {key} را نگه دارید',
} as const;
