import type { PageRoute } from '../ui/pages/PageRoute.ts';

export const routes: PageRoute[] = [
  { path: '/select', load: async () => (await import('./ChannelSelectionPage.tsx')).ChannelSelectionPage },
  {
    path: '/participants',
    load: async () => (await import('./participants/Participants.tsx')).Participants,
    slides: true,
  },
];
