import { Button } from '../controls/Button.tsx';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { confirmSignOut } from './confirmSignOut.tsx';
import { runWhileHolding } from './runWhileHolding.tsx';

const twoSeconds = () => new Promise<void>((done) => setTimeout(done, 2000));

export const page: GalleryPage = {
  title: 'confirmSignOut, runWhileHolding',
  about: 'Before and while somebody signs out.',
  examples: {
    'The only account': () => (
      <Button kind="outlined" onClick={() => confirmSignOut('Mina', false)}>
        Ask
      </Button>
    ),
    'One of several': () => (
      <Button kind="outlined" onClick={() => confirmSignOut('Mina', true)}>
        Ask Mina
      </Button>
    ),
    Holding: () => (
      <Button kind="outlined" onClick={() => runWhileHolding('Signing you out…', twoSeconds)}>
        Hold for two seconds
      </Button>
    ),
  },
};
