/**
 * Marks a place that waits for something which does not exist yet, and does nothing. Write `what` as a plain text, the
 * same at every place that waits for the same thing: a search for this function's name then lists all that is missing.
 */
export function notBuiltYet(_what: string): void {}
