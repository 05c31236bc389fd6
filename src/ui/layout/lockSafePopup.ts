import type { OpenModal } from './modals.ts';

/** For a dialog or sheet that anybody may see on a locked phone: what lies under it still counts as the top page. */
export const lockSafePopup = { routeName: 'corvane-popup-of-a-lock-safe-screen' } as const;

export const isLockSafe = ({ options }: OpenModal): boolean => options.routeName === lockSafePopup.routeName;
