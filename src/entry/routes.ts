import type { PageRoute } from '../ui/pages/PageRoute.ts';

const signIn = async () => (await import('./MergedLoginPage.tsx')).MergedLoginPage;

export const routes: PageRoute[] = [
  { path: '/', load: async () => (await import('./EntryScreen.tsx')).EntryScreen },
  { path: '/splash', load: async () => (await import('./SplashScreen.tsx')).SplashScreen },
  // The address of an earlier sign-in page; the server is always known there.
  { path: '/auth', load: signIn, slides: true },
  { path: '/server_setup', load: signIn, slides: true },
  {
    path: '/change_password',
    load: async () => (await import('./ChangePasswordScreen.tsx')).RequiredPasswordPage,
  },
];
