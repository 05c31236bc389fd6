/*
 * Shows the version on offer, or else the reason why there is none. An offer already known is
 * drawn at once, even while the page asks again; the loading view appears just in the branch
 * without one. The result of `ask` is not read here: the page follows `useUpdateOnOffer` and
 * `AnUpdateOnOffer.latest`, and uses the end of the request to stop waiting. Inside the Android
 * host an offer brings its download buttons, and elsewhere a button that reloads the page.
 */
import { useEffect, useState } from 'react';
import UpToDateIcon from '~icons/material-symbols/check-circle-outline-rounded';
import DownloadIcon from '~icons/material-symbols/download-rounded';
import StoreIcon from '~icons/material-symbols/storefront-outline-rounded';
import UpdateIcon from '~icons/material-symbols/system-update-alt-rounded';
import { inAndroidHost } from '../../host/inAndroidHost.ts';
import { AnUpdateOnOffer } from '../../reporting/updates/AnUpdateOnOffer.ts';
import { AppUpdateCheck } from '../../reporting/updates/AppUpdateCheck.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { CenteredNote } from '../../ui/elements/CenteredNote.tsx';
import { LoadingView } from '../../ui/elements/LoadingView.tsx';
import { reloadThePage } from '../../ui/reloadThePage.ts';
import { SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { SettingsList } from '../../ui/settingsKit/SettingsList.tsx';
import { SettingsScaffold } from '../../ui/settingsKit/SettingsScaffold.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { updateServiceIsAway } from '../about/checkForUpdates.ts';
import styles from './ANewerVersionPage.module.css';
import { takeADownload } from './takeADownload.ts';
import { useUpdateOnOffer } from './useUpdateOnOffer.ts';

export function ANewerVersionPage() {
  const offer = useUpdateOnOffer();
  // The news of a version may be newer than the last answer.
  const [isAsking, setIsAsking] = useState(true);
  // `finally` ends the waiting whether the request succeeds or fails. `void` keeps the promise
  // from being returned, since React expects an effect to return a cleanup function or nothing.
  useEffect(() => void AnUpdateOnOffer.ask().finally(() => setIsAsking(false)), []);
  return (
    <SettingsScaffold title="New version">
      {offer ? (
        <Details {...offer} />
      ) : (
        <div data-testid="new-version-nothing-waiting">
          <WhyNothingWaits isAsking={isAsking} />
        </div>
      )}
    </SettingsScaffold>
  );
}

function WhyNothingWaits({ isAsking }: { isAsking: boolean }) {
  // Stands before the first return because a hook has to run at every render.
  const { needed, signerNote, heardNow } = useValue(AnUpdateOnOffer.latest).fields;
  if (isAsking) return <LoadingView />;
  // A newer version is known, yet there was no offer to show. This is tested before `heardNow`, as
  // both can be true: `{ needed: true, heardNow: true }` must not end in "up to date". A signer
  // note, where there is one, gives the more exact reason.
  if (needed) {
    const why = signerNote
      ? t('gate.update.unknownSigner', { signer: signerNote })
      : t('gate.update.nowhereYet');
    return <CenteredNote icon={UpdateIcon} body={why} />;
  }
  if (heardNow) return <CenteredNote icon={UpToDateIcon} body="This app is up to date" />;
  // Neither a needed version nor a fresh answer is left at this point, so the page says that the
  // service could not be reached.
  return <CenteredNote icon={UpdateIcon} body={updateServiceIsAway} />;
}

/**
 * The props are taken from the return type of the hook, less its empty case, so a field changed
 * there shows up here as a type error.
 */
function Details({
  isRequired,
  headline,
  version,
  build,
  notes,
  downloads,
}: NonNullable<ReturnType<typeof useUpdateOnOffer>>) {
  const running = `You have ${AppUpdateCheck.whatWeAre().version}`;
  // The address serves as the key of a download button, so it has to be unique within `downloads`.
  // Empty notes leave out the whole card, and a required version leaves out the sentence about
  // carrying on.
  return (
    <SettingsList>
      <div className={styles.offer}>
        <UpdateIcon aria-hidden="true" />
        <div>
          <h2>{headline}</h2>
          <p data-testid="new-version-what-you-have">{build > 0 ? `${running} · build ${build}` : running}</p>
        </div>
      </div>
      {notes && (
        <SettingsCard title="What changed">
          <p className={styles.notes} data-testid="new-version-notes">
            {notes}
          </p>
        </SettingsCard>
      )}
      {inAndroidHost ? (
        downloads.map((choice) => (
          <Button
            key={choice.url}
            wide
            icon={
              choice.kind === 'store' ? <StoreIcon aria-hidden="true" /> : <DownloadIcon aria-hidden="true" />
            }
            data-testid={`new-version-download-${choice.kind}`}
            onClick={() => takeADownload(choice, version)}
          >
            {choice.label}
          </Button>
        ))
      ) : (
        <Button wide onClick={reloadThePage}>
          {t('gate.update.reload')}
        </Button>
      )}
      {!isRequired && <p className={styles.closing}>You can carry on without it.</p>}
    </SettingsList>
  );
}
