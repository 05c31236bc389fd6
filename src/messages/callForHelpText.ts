const marker = 'CORVANE-SOS';

/** What lists, quotes and bubbles show in place of the text of a call for help. */
export const askedForHelp = 'Asked for help';

/** The text that every client takes for a call for help. The position travels beside it. */
export function callForHelpText(name: string): string {
  return `${marker}\n${name.trim() || 'Somebody'} asked for help.`;
}

export function isCallForHelpText(text: string): boolean {
  return text.trimStart().startsWith(marker);
}
