/**
 * Gives the path of the teammate finder as one constant.
 */
export const finderPath = '/teammate_finder';
