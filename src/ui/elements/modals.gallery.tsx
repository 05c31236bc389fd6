/*
 * Opens each of the three dialogs from a button, since they are functions to call and not elements
 * to draw. The answers are dropped, so saying yes removes no account and signs nobody out. The two
 * sign-out examples differ in whether other accounts remain, which decides the text and whether
 * Mina is named.
 */
import { Button } from '../controls/Button.tsx';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { askQuestion } from './askQuestion.tsx';
import { confirmSignOut } from './confirmSignOut.tsx';
import { runWhileHolding } from './runWhileHolding.tsx';

/**
 * A function and not a promise, so that the two seconds begin with the press and not when the page
 * is drawn.
 */
const twoSeconds = () => new Promise<void>((done) => setTimeout(done, 2000));

export const page: GalleryPage = {
  title: 'askQuestion, confirmSignOut, runWhileHolding',
  about: 'Before something is done, and while it is being done.',
  examples: {
    'Before something is taken away': () => (
      <Button
        kind="outlined"
        onClick={() =>
          askQuestion({
            title: 'Remove account',
            body: 'Remove Mina from this device? You can sign in again later.',
            no: { label: 'Cancel' },
            yes: { label: 'Remove', danger: true },
          })
        }
      >
        Ask first
      </Button>
    ),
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
