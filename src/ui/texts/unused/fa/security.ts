/**
 * Tells in Persian why the app will not open.
 */
export const security = {
  blocked: 'Corvane روی این دستگاه باز نمی‌شود، چون دستگاه امن نیست. از مدیر خود بپرسید چه باید بکنید.',
} as const;
