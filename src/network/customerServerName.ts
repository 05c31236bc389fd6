/** What people call the server of their organisation, in every text that speaks of it. */
export const customerServerName = 'Didedido Rarav';
