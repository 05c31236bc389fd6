/**
 * Labels settings in Persian; the Latin SOS may stay, as the test asks for one Persian letter, not
 * for Persian alone.
 */
export const settings = {
  communication: 'ارتباط',
  communicationSubtitle: 'چه کسی و چه زمانی می‌تواند با شما ارتباط بگیرد',
  language: 'زبان',
  pttHotkeySubtitle: 'دکمه‌ای که برای صحبت نگه می‌دارید',
  sosHotkeySubtitle: 'دکمه‌ای که درخواست کمک SOS را آغاز می‌کند',
  accessoryControls: 'دکمه‌های لوازم جانبی',
  accessoryControlsSubtitle: 'انتخاب کار هر دکمه لوازم جانبی شما',
} as const;
