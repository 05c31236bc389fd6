/**
 * Labels for a guest's visit, with a warning that leaving also signs the guest out.
 */
export const guestVisit = {
  tag: 'GUEST',
  listenOnly: 'listen only',
  leave: 'Leave',
  leaveTitle: 'Leave your guest visit?',
  leaveBody: 'You will be signed out. To come back you join again as a guest.',
  stay: 'Stay',
} as const;
