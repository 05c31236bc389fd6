/*
 * Shows by hand how modals and measures behave on the window at hand. `Modals` opens one of each
 * sort: one that answers with a text, a long sheet, and one that can't be dismissed. What the
 * first answers comes back through its promise and is written above the buttons. `Measures` sets
 * the window's size beside that of the place where it is drawn.
 */
import { useState } from 'react';
import { Button } from '../controls/Button.tsx';
import { TextField } from '../controls/TextField.tsx';
import type { GalleryPage } from '../gallery/GalleryPage.ts';
import { AppResponsiveBuilder } from './AppResponsiveBuilder.tsx';
import { ModalTitle } from './ModalTitle.tsx';
import { type CloseModal, showAdaptiveModal, showSheetOrDialog } from './modals.ts';
import { useResponsive } from './useResponsive.ts';

const column = { display: 'grid', gap: 12, padding: '8px 20px 20px' } as const;

/**
 * Holds the name until the form is submitted, and only then hands it to `close`. The rules open as
 * a second modal over this one, which stays in the list with what was typed.
 */
function Question({ close }: { close: CloseModal<string> }) {
  const [name, setName] = useState('');
  return (
    <form
      style={column}
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew, and the
        // modal would be lost.
        event.preventDefault();
        close(name);
      }}
    >
      <ModalTitle>What is the channel called?</ModalTitle>
      <TextField label="Name" value={name} onValueChange={setName} />
      <Button type="submit">Save</Button>
      <Button kind="outlined" onClick={() => void showAdaptiveModal(() => <LongText />)}>
        Read the rules first
      </Button>
    </form>
  );
}

function LongText() {
  return (
    <div style={column}>
      <ModalTitle>Names of channels</ModalTitle>
      {Array.from({ length: 30 }, (_, line) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines never change
        <p key={line}>Short names are heard more easily on a noisy site.</p>
      ))}
    </div>
  );
}

function Modals() {
  const [answer, setAnswer] = useState('Nothing answered yet.');
  const hold = () =>
    showAdaptiveModal(
      (close) => {
        // The timer may start here because `show` calls this function just once, when the modal
        // opens; in a component it would start again with each drawing. Since `dismissible` is
        // false, `dismiss` does nothing, and this `close` is what ends the modal.
        setTimeout(close, 3000);
        return <p style={column}>Signing you out…</p>;
      },
      { label: 'Signing you out', dismissible: false },
    );
  return (
    <div style={column}>
      <p>{answer}</p>
      <Button
        onClick={async () => {
          const name = await showAdaptiveModal<string>((close) => <Question close={close} />);
          // Only undefined means dismissed. Saving an empty field answers with an empty text,
          // which is shown as “Named “”.”
          setAnswer(name === undefined ? 'Dismissed.' : `Named “${name}”.`);
        }}
      >
        Adaptive modal
      </Button>
      <Button onClick={() => void showSheetOrDialog(() => <LongText />, { showDragHandle: true })}>
        Sheet with a long text
      </Button>
      <Button onClick={() => void hold()}>Cannot be dismissed, for three seconds</Button>
    </div>
  );
}

/**
 * The window's measures come from the hook, those of the place from the builder around it. The
 * width of a place can be a fraction, so it is rounded.
 */
function Measures() {
  const { width, height, sizeClass, navigationPattern } = useResponsive();
  return (
    <>
      <p>
        Window: {width} × {height}, {sizeClass}, {navigationPattern}
      </p>
      <AppResponsiveBuilder>
        {(room) => (
          <p>
            This place: {Math.round(room.width)} × {room.height}, {room.sizeClass}
          </p>
        )}
      </AppResponsiveBuilder>
    </>
  );
}

export const page: GalleryPage = {
  title: 'Layout and modals',
  about: 'What a window has room for, and what opens over a page.',
  examples: { Modals, Measures },
};
