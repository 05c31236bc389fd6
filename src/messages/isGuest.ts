/** Somebody who visits a channel: the server takes no calls to them. */
export const isGuest = ({ role }: { readonly role: string }): boolean =>
  role.trim().toLowerCase() === 'guest';
