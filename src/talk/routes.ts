import type { PageRoute } from '../ui/pages/PageRoute.ts';

export const routes: PageRoute[] = [
  {
    path: '/sos',
    load: async () => (await import('./sos/SosScreen.tsx')).SosScreen,
    opensByItself: true,
  },
  {
    path: '/sos_speak',
    load: async () => (await import('./sos/SosSpeakScreen.tsx')).SosSpeakScreen,
    opensByItself: true,
  },
  // A second way onto a channel. No control leads here, but a kept address may.
  { path: '/select', load: async () => (await import('./ChannelSelectionPage.tsx')).ChannelSelectionPage },
  {
    path: '/participants',
    load: async () => (await import('./participants/Participants.tsx')).Participants,
    slides: true,
  },
];
