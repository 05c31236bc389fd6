/*
 * Starts the gallery as a page of its own, with preferences kept in memory and with the hosts that
 * examples need to show toasts and modals.
 */
import '@fontsource-variable/roboto';
import '../texts/homeTexts.ts';
import '../theme/theme.css';
import { createRoot } from 'react-dom/client';
import { getIt } from '../../services.ts';
import { memoryPrefs } from '../../storage/memoryBackends.fixture.ts';
import { SharedPrefsStorageService } from '../../storage/SharedPrefsStorageService.ts';
import { ModalHost } from '../layout/ModalHost.tsx';
import { ToastHost } from '../toasts/ToastHost.tsx';
import { Gallery } from './Gallery.tsx';

// Awaited before the first render, so an example can ask for the preferences while it is drawn.
await getIt.builtNow(SharedPrefsStorageService, memoryPrefs);

const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <>
      <ToastHost />
      <Gallery />
      <ModalHost />
    </>,
  );
}
