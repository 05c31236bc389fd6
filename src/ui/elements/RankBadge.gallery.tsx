/*
 * Shows the badge for a range of ranks, and a person's rank beside the one of their team, told
 * apart by a prefix.
 */
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { RankBadge } from './RankBadge.tsx';

/**
 * Counts from 1 to 10, as the index starts at 0.
 */
const ranks = Array.from({ length: 10 }, (_, index) => index + 1);
const row = { display: 'flex', flexWrap: 'wrap', gap: 8 } as const;

export const page: GalleryPage = {
  title: 'RankBadge',
  about: 'Beside a person’s name, where it matters who may cut in on whom.',
  examples: {
    'Of a person': () => (
      <div style={row}>
        {ranks.map((rank) => (
          <RankBadge key={rank} rank={rank} />
        ))}
      </div>
    ),
    'And of their team': () => (
      <div style={row}>
        <RankBadge rank={4} />
        <RankBadge rank={9} prefix="Team" />
      </div>
    ),
  },
};
