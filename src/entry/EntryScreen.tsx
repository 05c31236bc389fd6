/*
 * Creates one EntryFlow, starts it once the screen is mounted, and draws whatever state it
 * publishes. The flow's subject is read through `useValue`, so each new state redraws the screen:
 * a maintenance notice or a newer version gets a gate page, anything else the splash. The buttons
 * on those pages call back into the same flow, which then publishes its next state. Once that
 * state is `done`, it carries a path, and an effect navigates there.
 */
import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import ClosedIcon from '~icons/material-symbols/construction-rounded';
import UpdateIcon from '~icons/material-symbols/system-update-rounded';
import { SessionRenewal } from '../account/session/SessionRenewal.ts';
import { TrustRenewal } from '../account/trust/TrustRenewal.ts';
import { AppSourcesEntity } from '../reporting/updates/AppSourcesEntity.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { Button } from '../ui/controls/Button.tsx';
import { StartupSplash } from '../ui/elements/StartupSplash.tsx';
import { PttLocalizations, t } from '../ui/texts/PttLocalizations.ts';
import { useValue } from '../ui/useValue.ts';
import { EntryFlow, type EntryState } from './EntryFlow.ts';
import styles from './GatePage.module.css';
import { DownloadLinks, GatePage } from './GatePage.tsx';
import { WaysPastTheGate } from './WaysPastTheGate.tsx';

/** Where the app begins. Most people see it for a moment only. */
export function EntryScreen() {
  const navigate = useNavigate();
  // Made in the initialiser of the state, so that redraws keep the same flow. A new one for each
  // render would begin at `looking` again and set off the effect that calls `look`.
  const [flow] = useState(
    () =>
      new EntryFlow({
        store: prefs(),
        renew: () => SessionRenewal.renew(),
        renewTrust: () => getIt.get(TrustRenewal).renewWhenDue(),
        // This module is loaded only when the flow calls for it, which happens after the app has
        // been let on.
        aLateWord: async () => (await import('./showTheLateWord.ts')).showTheLateWord(),
      }),
  );
  const state = useValue(flow.state);

  useEffect(() => void flow.look(), [flow]);
  // Replacing the history entry keeps the back button from leading to this screen again.
  useEffect(() => {
    if (state.kind === 'done') void navigate(state.goTo, { replace: true });
  }, [state, navigate]);

  if (state.kind === 'maintenance') {
    return (
      <GatePage
        icon={ClosedIcon}
        title={t('maintenance.title')}
        actions={
          <>
            <Button big wide onClick={() => flow.look()}>
              {t('gate.checkAgain')}
            </Button>
            <WaysPastTheGate flow={flow} />
          </>
        }
      >
        <p className={styles.text}>{state.message || t('maintenance.message')}</p>
        <p className={styles.quiet}>{t('maintenance.safeData')}</p>
      </GatePage>
    );
  }
  if (state.kind === 'update') return <NewerVersion update={state} flow={flow} />;
  // Both `looking` and `done` end here, so the splash stays up until the navigation has taken
  // effect.
  return <StartupSplash />;
}

interface NewerVersionProps {
  update: Extract<EntryState, { kind: 'update' }>;
  flow: EntryFlow;
}

function NewerVersion({ update: { force, version, sources }, flow }: NewerVersionProps) {
  const downloads = sources
    ? [
        ...(AppSourcesEntity.hasOfficial(sources)
          ? [{ label: t('update.playStore'), url: sources.official }]
          : []),
        ...(AppSourcesEntity.hasDirect(sources)
          ? [{ label: t('update.directTitle'), url: sources.direct }]
          : []),
      ]
    : [];
  // A forced update has no button for later, only the ways to another account or server. The arrow
  // function around `goOn` matters: passed directly, it would receive the click event as `since`,
  // where a time is expected.
  return (
    <GatePage
      icon={UpdateIcon}
      title={t('update.title')}
      actions={
        force ? (
          <WaysPastTheGate flow={flow} />
        ) : (
          <Button kind="text" wide onClick={() => flow.goOn()}>
            {t('update.remindLater')}
          </Button>
        )
      }
    >
      <p className={styles.text}>{PttLocalizations.of().versionMessage(force, version)}</p>
      {sources?.signerNote && (
        <p className={styles.text}>{t('gate.update.unknownSigner', { signer: sources.signerNote })}</p>
      )}
      {downloads.length > 0 ? <DownloadLinks downloads={downloads} /> : <p>{t('update.noLinks')}</p>}
    </GatePage>
  );
}
