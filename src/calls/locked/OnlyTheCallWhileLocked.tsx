import { type ReactNode, useEffect, useLayoutEffect, useState } from 'react';
import LockIcon from '~icons/material-symbols/lock-outline';
import { ThePhoneIsLocked } from '../../host/ThePhoneIsLocked.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { isLockSafe } from '../../ui/layout/lockSafePopup.ts';
import { openModals } from '../../ui/layout/modals.ts';
import { LockSafeSurfaces } from '../../ui/pages/LockSafeSurfaces.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { ChannelInviteNotifications } from '../invites/ChannelInviteNotifications.ts';
import { ringingRightNow } from '../notices/writtenRing.ts';
import { OngoingCall } from '../OngoingCall.ts';
import { CallPage } from '../screen/CallPage.tsx';
import { KeyguardGate } from './KeyguardGate.ts';
import styles from './OnlyTheCallWhileLocked.module.css';

const isARingWrittenDown = () =>
  ringingRightNow(prefs()) !== null || ChannelInviteNotifications.standingRightNow(prefs());

/**
 * Hides the app on a locked phone, unless a page that anybody may see is on top. A question that they may see stands
 * there without the app, and so does what toasts say while such a page is on its way.
 */
export function OnlyTheCallWhileLocked({ children }: { children: ReactNode }) {
  const [gate] = useState(() => new KeyguardGate(isARingWrittenDown));
  useEffect(() => {
    const running = gate.start();
    return () => running.unsubscribe();
  }, [gate]);
  const isLocked = useValue(ThePhoneIsLocked.instance.locked);
  const covering = useValue(LockSafeSurfaces.covering);
  const handingOver = useValue(LockSafeSurfaces.handingOver);
  const isRinging = useValue(gate.isRinging);
  const modals = useValue(openModals);
  const isCovered = isLocked && covering === 0;
  const isAsked = isCovered && modals.length > 0 && modals.every(isLockSafe);
  const isAPageOnItsWay = modals.length === 0 && (isRinging || handingOver > 0);
  const isHidden = isAsked || (isCovered && isAPageOnItsWay);
  useStandsOverTheLock(isAsked);
  // Under the call's page, the question would be gone, and count as answered with no.
  useTheWayBackToTheCall(isLocked && !isAsked);
  return (
    <>
      <div className={styles.app} data-hidden={isHidden || undefined}>
        {children}
      </div>
      {isCovered && !isHidden && <UnlockToCarryOn />}
    </>
  );
}

function useStandsOverTheLock(isAsked: boolean): void {
  useLayoutEffect(() => {
    if (!isAsked) return;
    LockSafeSurfaces.enter();
    return LockSafeSurfaces.leave;
  }, [isAsked]);
}

/** The panel covers the call's bar, so the call's page opens: they must be able to hang up. */
function useTheWayBackToTheCall(isLocked: boolean): void {
  const depth = useValue(LockSafeSurfaces.depth);
  const isCovered = useValue(LockSafeSurfaces.covering) === 0;
  const isInACall = useValue(OngoingCall.instance.current) !== null;
  useEffect(() => {
    if (!isLocked || !isCovered || !isInACall) return;
    // An invitation or an SOS over the call's page is a second one, also while it still slides in.
    if (depth === 0 || (depth === 1 && CallPage.isOutOfReach)) CallPage.returnToTheCall();
  }, [isLocked, isCovered, depth, isInACall]);
}

/** A modal dialog lies over sheets and toasts too, and leaves nothing under it to a finger, a key or a screen reader. */
function UnlockToCarryOn() {
  return (
    <dialog
      ref={showAsModal}
      className={styles.panel}
      closedby="none"
      aria-label={t('locked.title')}
      data-testid="locked-panel"
      onClose={({ currentTarget }) => showAsModal(currentTarget)}
    >
      <LockIcon aria-hidden="true" />
      <h1>{t('locked.title')}</h1>
      <p>{t('locked.body')}</p>
    </dialog>
  );
}

function showAsModal(dialog: HTMLDialogElement | null): void {
  if (dialog?.isConnected && !dialog.open) dialog.showModal();
}
