/**
 * Tells in Persian what a restriction forbids and how long it lasts; one and many read alike here,
 * yet both keys must exist.
 */
export const restriction = {
  cannot: 'تا پایان این محدودیت، این کارها برای شما ممکن نیست: {what}.',
  restWorks: 'بقیه چیزها مثل همیشه کار می‌کند و همکارانتان همچنان می‌توانند با شما ارتباط بگیرند.',
  permanent: 'این محدودیت پایان ندارد.',
  ended: 'این محدودیت تمام شده است.',
  until: 'تا {date} ساعت {time} · {left}',
  hourLeft: '{n} ساعت مانده',
  hoursLeft: '{n} ساعت مانده',
  minuteLeft: '{n} دقیقه مانده',
  minutesLeft: '{n} دقیقه مانده',
} as const;
