const colours = [
  '#7a6a5a',
  '#5a6478',
  '#2c8c99',
  '#2e6fbf',
  '#8e44ad',
  '#d96a2b',
  '#c0392b',
  '#b06a3b',
  '#9aa5b1',
  '#d4a017',
];

/** Ranks go from 1 to 10; what a server sends beyond them looks like the nearest. */
export const shownRank = (rank: number): number => Math.min(Math.max(rank, 1), colours.length);

export const rankColour = (rank: number): string | undefined => colours[shownRank(rank) - 1];
