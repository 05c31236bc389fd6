/*
 * Opens a dialog around one download and ties their lifetimes together. The downloader is created
 * here and owns the progress; the dialog watches its state and picks words and buttons by
 * `standing`. Stopping leaves the dialog open with a way to try again, whereas closing it ends the
 * download too.
 */
import { useState } from 'react';
import { readableBytes } from '../../messages/readableBytes.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showDialog } from '../../ui/layout/modals.ts';
import { useValue } from '../../ui/useValue.ts';
import { FetchingTheNewBuild } from './FetchingTheNewBuild.ts';
import styles from './showBuildDownload.module.css';

/** Downloads a build while the dialog is open, and offers to install it. */
export async function showBuildDownload(address: string, version: string): Promise<void> {
  const build = new FetchingTheNewBuild();
  // Serves both the first attempt and the retries. A call while a download is under way does
  // nothing.
  const fetch = () => void build.fetch(address);
  fetch();
  await showDialog(
    (close) => <BuildDownload build={build} version={version} onRetry={fetch} onClose={() => close()} />,
    { maxWidth: 400, barrierDismissible: false },
  );
  // Reached once the dialog has closed. It aborts a download still running and has no effect on a
  // finished or failed one.
  build.stop();
}

interface BuildDownloadProps {
  build: FetchingTheNewBuild;
  version: string;
  onRetry: () => void;
  onClose: () => void;
}

function BuildDownload({ build, version, onRetry, onClose }: BuildDownloadProps) {
  const { standing, received, total, error } = useValue(build.state);
  // A refusal does not change `standing`, so the install button stays and can be pressed again.
  const [wasRefused, setRefused] = useState(false);
  const words = {
    idle: 'The download was stopped.',
    fetching: 'Downloading…',
    fetched: wasRefused
      ? 'This phone would not open the file.'
      : 'Downloaded. The phone asks before it installs.',
    failed: error,
  };

  async function install() {
    if (await build.install()) onClose();
    else setRefused(true);
  }

  // While the size is unknown, `total` is 0: the bar gets no value and shows activity without a
  // share, and the zero is filtered out of the line below. At 0 of 0 that line is empty, then it
  // shows the received amount alone, and with a known size both, joined by "of".
  return (
    <div className={styles.dialog}>
      <ModalTitle>{version ? `Corvane ${version}` : 'A newer Corvane'}</ModalTitle>
      <p role="status">{words[standing]}</p>
      {standing === 'fetching' && (
        <>
          <progress aria-label="Download" value={total > 0 ? received / total : undefined} />
          <small>{[received, total].filter(Boolean).map(readableBytes).join(' of ')}</small>
        </>
      )}
      <div className={styles.answers}>
        <Button kind="text" onClick={standing === 'fetching' ? () => build.stop() : onClose}>
          {standing === 'fetching' ? 'Stop' : 'Close'}
        </Button>
        {standing === 'fetched' && <Button onClick={install}>Install</Button>}
        {(standing === 'idle' || standing === 'failed') && <Button onClick={onRetry}>Try again</Button>}
      </div>
    </div>
  );
}
