/**
 * Words a guest's stay in Persian, apart from the area guest.
 */
export const guestVisit = {
  tag: 'مهمان',
  listenOnly: 'فقط شنیدن',
  leave: 'خروج',
  leaveTitle: 'به حضور مهمان خود پایان می‌دهید؟',
  leaveBody: 'از برنامه خارج می‌شوید. برای بازگشت، دوباره به‌عنوان مهمان وارد شوید.',
  stay: 'ماندن',
} as const;
