/*
 * Draws the gate page from an update answer, in one of two forms: the server is closed, or there
 * is a newer version. AppGateApp picks the icon, title and buttons, and hands the answer on to
 * Closed or NewerVersion for the body. NewerVersion in turn ends with a reload button in a
 * browser, or with download links or a note in the Android host. The component keeps no copy of
 * the answer: what a new check brings arrives through the props.
 */
import { useState } from 'react';
import ClosedIcon from '~icons/material-symbols/construction-rounded';
import UpdateIcon from '~icons/material-symbols/system-update-rounded';
import { inAndroidHost } from '../host/inAndroidHost.ts';
import { versionToRead } from '../host/versionToRead.ts';
import { shortTime } from '../messages/whenItWasSent.ts';
import type { AppUpdateAnswer } from '../reporting/updates/AppUpdateAnswer.ts';
import { Button } from '../ui/controls/Button.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { ToastHost } from '../ui/toasts/ToastHost.tsx';
import styles from './GatePage.module.css';
import { DownloadLinks, GatePage } from './GatePage.tsx';

interface AppGateAppProps {
  answer: AppUpdateAnswer;
  onAskAgain: () => Promise<void>;
  /** Missing when the answer stops the app. */
  onCarryOn?: (() => void) | undefined;
}

/** Stands in place of the app while it is closed or a newer version has something to say. */
export function AppGateApp({ answer, onAskAgain, onCarryOn }: AppGateAppProps) {
  const [checking, setChecking] = useState(false);
  // Stays true after the first check, but the words it allows are hidden while another check runs,
  // so they appear anew after each one.
  const [askedInVain, setAskedInVain] = useState(false);
  // closed outranks must: the required and optional update titles matter only while the server is
  // open. An empty title from the server falls back to the built-in one.
  const { closed, title, must } = answer.fields;

  const checkAgain = async () => {
    setChecking(true);
    await onAskAgain();
    setChecking(false);
    setAskedInVain(true);
  };

  // The status paragraph is there even when empty, because screen readers announce a change inside
  // a live region more reliably than a region that has just appeared.
  return (
    <GatePage
      icon={closed ? ClosedIcon : UpdateIcon}
      title={
        closed ? title || t('gate.closed.title') : t(must ? 'gate.update.requiredTitle' : 'gate.update.title')
      }
      actions={
        <>
          <Button kind={closed ? 'filled' : 'outlined'} big wide busy={checking} onClick={checkAgain}>
            {t(checking ? 'gate.checking' : 'gate.checkAgain')}
          </Button>
          {onCarryOn && (
            <Button kind="text" wide onClick={onCarryOn}>
              {t('gate.update.notNow')}
            </Button>
          )}
          <p role="status" className={styles.quiet}>
            {closed && askedInVain && !checking && t('gate.closed.stillClosed')}
          </p>
        </>
      }
    >
      {closed ? <Closed answer={answer} /> : <NewerVersion answer={answer} />}
      <ToastHost />
    </GatePage>
  );
}

/**
 * An empty message gets the built-in text; without backBy the line about the time is left out.
 */
function Closed({ answer }: { answer: AppUpdateAnswer }) {
  const { message, backBy } = answer.fields;
  return (
    <>
      <p className={styles.text}>{message || t('gate.closed.message')}</p>
      {backBy && <p className={styles.strong}>{t('gate.closed.backBy', { time: shortTime(backBy) })}</p>}
    </>
  );
}

function NewerVersion({ answer }: { answer: AppUpdateAnswer }) {
  // Here must changes the wording alone. Whether the person may carry on hangs on onCarryOn in
  // AppGateApp.
  const { must, version, notes } = answer.fields;
  return (
    <>
      <p className={styles.text}>{t(must ? 'gate.update.requiredNote' : 'gate.update.optionalNote')}</p>
      <p className={styles.quiet}>
        {t('gate.update.youHave', { version: versionToRead })}
        {version && ` · ${t('gate.update.newVersion', { version })}`}
      </p>
      {notes && (
        <section className={styles.notes} aria-label={t('gate.update.whatIsNew')}>
          <h2>{t('gate.update.whatIsNew')}</h2>
          <p>{notes}</p>
        </section>
      )}
      {inAndroidHost ? <HowToInstall answer={answer} /> : <Reload />}
    </>
  );
}

/** A page brings its newest version by itself. */
function Reload() {
  return (
    <>
      <p className={styles.text}>{t('gate.update.reloadPage')}</p>
      <Button big wide onClick={() => location.reload()}>
        {t('gate.update.reload')}
      </Button>
    </>
  );
}

function HowToInstall({ answer }: { answer: AppUpdateAnswer }) {
  const { downloads, signerNote } = answer.fields;
  // A signer note comes before the downloads: while there is one, no links are shown, even if the
  // list has some.
  if (signerNote) {
    return <p className={styles.text}>{t('gate.update.unknownSigner', { signer: signerNote })}</p>;
  }
  if (downloads.length === 0) return <p className={styles.text}>{t('gate.update.nowhereYet')}</p>;
  return <DownloadLinks downloads={downloads} />;
}
