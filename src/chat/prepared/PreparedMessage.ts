/** A ready-made text that one tap sends. */
export interface PreparedMessage {
  readonly text: string;
  /** From the operator's lists, and not one of the person's own. */
  readonly operator: boolean;
}

export const mostChips = 6;

/** The operator's first, and each text once. */
export function mergePreparedMessages(
  operators: readonly string[],
  mineToo: boolean,
  mine: readonly string[],
): readonly PreparedMessage[] {
  const fromTheOperator = withoutRepeats(operators);
  return withoutRepeats([...fromTheOperator, ...(mineToo ? mine : [])]).map((text, place) => ({
    text,
    operator: place < fromTheOperator.length,
  }));
}

export function searchPreparedMessages(
  all: readonly PreparedMessage[],
  query: string,
): readonly PreparedMessage[] {
  const wanted = query.trim().toLowerCase();
  return wanted ? all.filter(({ text }) => text.toLowerCase().includes(wanted)) : all;
}

/** What the bar shows, and what is left for its sheet. */
export function splitPreparedMessages(all: readonly PreparedMessage[]) {
  return { chips: all.slice(0, mostChips), more: all.slice(mostChips) };
}

/** Trimmed, without the empty ones. Of texts that differ only in case, the first stays. */
export function withoutRepeats(texts: readonly string[]): string[] {
  const kept = new Map<string, string>();
  for (const text of texts.map((one) => one.trim())) {
    if (text && !kept.has(text.toLowerCase())) kept.set(text.toLowerCase(), text);
  }
  return [...kept.values()];
}
