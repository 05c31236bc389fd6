import { Dialog } from '@base-ui/react/dialog';
import { Drawer } from '@base-ui/react/drawer';
import { type CSSProperties, useEffect, useRef, useState } from 'react';
import { BehaviorSubject } from 'rxjs';
import { BuildErrorBoundary } from '../elements/BuildErrorBoundary.tsx';
import { IsInFront } from '../pages/thisPage.ts';
import { useValue } from '../useValue.ts';
import styles from './DrawnModals.module.css';
import { allModals, type OpenModal, openModals } from './modals.ts';
import { NotYetRead } from './NotYetRead.tsx';

/** Draws the open sheets and dialogs, and each closed one until it has faded out. */
export function DrawnModals() {
  const all = useValue(allModals);
  const open = useValue(openModals);
  const [drawn, setDrawn] = useState(all);
  const added = all.filter((modal) => !drawn.includes(modal));
  if (added.length > 0) setDrawn([...drawn, ...added]);

  return drawn.map((modal) => (
    <DrawnModal
      key={modal.id}
      modal={modal}
      isOpen={open.includes(modal)}
      isKept={all.includes(modal)}
      onGone={() => setDrawn((others) => others.filter((other) => other !== modal))}
    />
  ));
}

interface DrawnModalProps {
  modal: OpenModal;
  isOpen: boolean;
  /** Out of sight, it keeps what was written and chosen there until its page is in front again. */
  isKept: boolean;
  onGone: () => void;
}

function DrawnModal({ modal, isOpen, isKept, onGone }: DrawnModalProps) {
  const [hasFaded, setFaded] = useState(false);
  // From the first time on: it would be made anew when it comes back. Others give the focus back more exactly without.
  const [isPutAway, setPutAway] = useState(false);
  // Else it would go to whatever an earlier one was opened from, and the next key would press "SOS".
  const [givesFocusBack] = useState(() => document.activeElement !== document.body);
  if (isKept && !isOpen && !isPutAway) setPutAway(true);
  useEffect(() => {
    if (hasFaded && !isKept) onGone();
  }, [hasFaded, isKept, onGone]);
  const Modal = modal.kind === 'sheet' ? ModalSheet : ModalDialog;
  return (
    <IsInFront value={isOpen}>
      <Modal
        {...{ modal, givesFocusBack }}
        open={isOpen}
        keepMounted={isPutAway}
        onMoved={(isThere) => setFaded(!isThere)}
      />
    </IsInFront>
  );
}

interface ModalProps {
  modal: OpenModal;
  open: boolean;
  keepMounted: boolean;
  /** Something had the focus when it came. */
  givesFocusBack: boolean;
  /** It has come in, or faded out. */
  onMoved: (isThere: boolean) => void;
}

function ModalDialog({ modal, open, keepMounted, givesFocusBack, onMoved }: ModalProps) {
  const { label, maxWidth = 480, barrierColor, isForHelp, barrierDismissible = !isForHelp } = modal.options;
  const isFullScreen = modal.kind === 'fullScreen';
  const popup = useRef<HTMLDivElement>(null);
  return (
    <Dialog.Root {...rootProps(modal, open, onMoved)} disablePointerDismissal={!barrierDismissible}>
      <Dialog.Portal keepMounted={keepMounted}>
        <Dialog.Backdrop className={styles.barrier} style={{ background: barrierColor }} />
        <Dialog.Viewport className={styles.middle}>
          <Dialog.Popup
            ref={popup}
            initialFocus={() => firstFocusIn(popup.current)}
            finalFocus={givesFocusBack}
            className={isFullScreen ? styles.fullScreen : styles.dialog}
            style={isFullScreen ? undefined : { maxWidth }}
            aria-label={label}
          >
            <BuildErrorBoundary>{modal.content}</BuildErrorBoundary>
            {open && !isFullScreen && !isForHelp && <NotYetRead />}
          </Dialog.Popup>
        </Dialog.Viewport>
      </Dialog.Portal>
    </Dialog.Root>
  );
}

/** The height of a sheet that its content decides. */
const whole = new BehaviorSubject(1);

function ModalSheet({ modal, open, keepMounted, givesFocusBack, onMoved }: ModalProps) {
  const { label, isScrollControlled, showDragHandle, backgroundColor, barrierColor, corner } = modal.options;
  const { snapping } = modal.options;
  const height = useValue(snapping?.height ?? whole);
  const snaps: Drawer.Root.Props | undefined = snapping && {
    snapPoints: snapping.heights,
    snapPoint: height,
    onSnapPointChange: (point) => typeof point === 'number' && snapping.height.next(point),
  };
  const look: CSSProperties & Record<`--${string}`, string | undefined> = {
    '--sheet': backgroundColor,
    '--corner-top': corner === undefined ? undefined : `${corner}px`,
  };
  return (
    <Drawer.Root {...rootProps(modal, open, onMoved)} {...snaps}>
      <Drawer.Portal keepMounted={keepMounted}>
        <Drawer.Backdrop className={styles.barrier} style={{ background: barrierColor }} />
        <Drawer.Viewport className={styles.bottom} data-low={height < 1 || undefined}>
          <Drawer.Popup
            finalFocus={givesFocusBack}
            className={styles.sheet}
            style={look}
            data-snapping={snapping ? '' : undefined}
            data-tall={isScrollControlled || undefined}
            aria-label={label}
          >
            {showDragHandle && <div className={styles.grip} aria-hidden="true" />}
            <Drawer.Content className={styles.content}>
              <BuildErrorBoundary>{modal.content}</BuildErrorBoundary>
            </Drawer.Content>
            {open && <NotYetRead />}
          </Drawer.Popup>
        </Drawer.Viewport>
      </Drawer.Portal>
    </Drawer.Root>
  );
}

/** A dialog begins at its first control, or in the part marked `data-first-focus`: that passes over a close button. */
function firstFocusIn(popup: HTMLElement | null): HTMLElement | true {
  const part = popup?.querySelector('[data-first-focus]');
  if (!popup || !part) return true;
  const first = part.querySelector<HTMLElement>('input, textarea, button:enabled, [tabindex="0"]');
  // On a touch screen, a field would bring up the keyboard.
  const hasKeys = matchMedia('(pointer: fine)').matches;
  return (hasKeys && first) || popup;
}

/** Only the topmost modal hears the person; the app itself closes the others. */
function rootProps(modal: OpenModal, open: boolean, onMoved: ModalProps['onMoved']) {
  return {
    open,
    onOpenChange: (_open: boolean, { event }: { event: Event }) => {
      if (openModals.value.at(-1) === modal && !answered.has(event)) modal.dismiss();
      answered.add(event);
    },
    onOpenChangeComplete: onMoved,
  };
}

const answered = new WeakSet<Event>();
