import { RouterProvider } from 'react-router/dom';
import { ModalHost } from '../ui/layout/ModalHost.tsx';
import { ToastHost } from '../ui/toasts/ToastHost.tsx';
import { getGoRouter } from './router.tsx';

/** The app itself, once the start-up is done: its pages, and what lies over them. */
export default function MyApp() {
  return (
    <>
      <RouterProvider router={getGoRouter()} />
      <ModalHost />
      <ToastHost />
    </>
  );
}
