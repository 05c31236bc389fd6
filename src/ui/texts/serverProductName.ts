/**
 * Put into the English SOS texts once, when their module loads.
 */
export const serverProductName = 'Didedido Rarav';
