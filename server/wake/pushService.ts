export type Push = Record<string, string>;

/** Stands in for the service that carries pushes: the phones that it can reach, by their tokens. */
export const pushService = new Map<string, (push: Push) => unknown>();
