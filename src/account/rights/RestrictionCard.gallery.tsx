/*
 * Builds sample cards for the gallery from JSON, through the same parser as stored restrictions.
 */
import type { GalleryPage } from '../../ui/gallery/GalleryPage.ts';
import { ActiveRestriction } from './ActiveRestriction.ts';
import { RestrictionCard } from './RestrictionCard.tsx';

function example(json: object) {
  const now = Date.now();
  // Set after the spread, 9e6 ms or two and a half hours ahead, so the card says 2 hours left. The
  // permanent example gets an end too, which its time line ignores.
  const restriction = ActiveRestriction.fromJson({ ...json, ends_at: new Date(now + 9e6).toISOString() });
  // The time is taken once, so the countdown stands still.
  return () => restriction && <RestrictionCard restriction={restriction} now={now} />;
}

export const page: GalleryPage = {
  title: 'RestrictionCard',
  about: 'Where people look for why something is closed to them.',
  examples: {
    'For a while': example({
      level: 'orange',
      label: 'Quiet for a while',
      reason: 'You talked over an emergency call.',
      restricts: ['talk', 'channel_chat'],
    }),
    Serious: example({ level: 'red', label: 'Messages are closed', restricts: ['private_chat', 'calls'] }),
    'For good': example({
      level: 'account',
      label: 'Listening only',
      reason: 'Agreed with your manager.',
      permanent: true,
    }),
  },
};
