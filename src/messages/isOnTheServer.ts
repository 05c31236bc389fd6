/** A text that is still on its way stands in the list under an id below 0, of which the server knows nothing. */
export const isOnTheServer = ({ id }: { readonly id: number }): boolean => id > 0;
