/*
 * Draws RankRing around the same initials at different ranks. Each list entry is a rank, or a rank
 * with a team's rank.
 */
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { RankRing } from './RankRing.tsx';

const face = (
  <span
    style={{
      display: 'grid',
      placeItems: 'center',
      width: '100%',
      height: '100%',
      background: 'var(--primary-container)',
      color: 'var(--on-primary-container)',
    }}
  >
    MK
  </span>
);

/**
 * The key joins both ranks, so no pair may occur twice in one list.
 */
const rings = (ranks: [rank: number, teamRank?: number][], size: number) => () => (
  <div style={{ display: 'flex', gap: 12, alignItems: 'center', flexWrap: 'wrap' }}>
    {ranks.map(([rank, teamRank]) => (
      <RankRing key={`${rank} ${teamRank}`} size={size} rank={rank} teamRank={teamRank ?? null}>
        {face}
      </RankRing>
    ))}
  </div>
);

/**
 * In the team example the ring keeps the colour of rank 3 and shines because 9 reaches 8.
 */
export const page: GalleryPage = {
  title: 'RankRing',
  about: 'Around the picture of a person whose rank is known.',
  examples: {
    'From 1 to 7': rings([[1], [2], [3], [4], [5], [6], [7]], 40),
    'From 8 on it shines': rings([[8], [9], [10]], 40),
    'So it does for a team': rings([[3, 9]], 104),
  },
};
