import { useState } from 'react';
import { Subscription } from 'rxjs';
import NoticeIcon from '~icons/material-symbols/campaign-rounded';
import CloseIcon from '~icons/material-symbols/close-rounded';
import LinkIcon from '~icons/material-symbols/link-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showDialog } from '../../ui/layout/modals.ts';
import { useValue } from '../../ui/useValue.ts';
import { aLinkWorthOpening, openANoticeLink } from '../openANoticeLink.ts';
import type { NoticePages } from './NoticePages.ts';
import styles from './NoticesDialog.module.css';

/** Shows the pages until they are over. Ending what it gives takes the dialog away, and leaves the pages as they are. */
export function showNoticesDialog(pages: NoticePages): Subscription {
  const showing = new Subscription();
  const closed = showDialog(
    (close) => {
      showing.add(() => close());
      return <NoticesDialog pages={pages} />;
    },
    {
      maxWidth: 420,
      barrierDismissible: false,
      get dismissible() {
        return pages.page.value?.canBeClosed ?? true;
      },
    },
  );
  void closed.then(() => showing.closed || pages.close());
  return showing;
}

function NoticesDialog({ pages }: { pages: NoticePages }) {
  const now = useValue(pages.page);
  // The last page stays while the dialog fades out.
  const [page, setPage] = useState(now);
  if (now && now !== page) setPage(now);
  if (!page) return null;
  const { notice, canBeClosed, action } = page;
  return (
    <div className={styles.dialog}>
      <header className={styles.header}>
        <NoticeIcon aria-hidden="true" />
        <ModalTitle className={styles.heading}>Announcements</ModalTitle>
        {canBeClosed && (
          <IconButton label="Close" icon={<CloseIcon aria-hidden="true" />} onClick={() => pages.close()} />
        )}
      </header>
      <div aria-live="polite" className={styles.words}>
        <h3 dir="auto">{notice.title}</h3>
        <p dir="auto">{notice.description}</p>
      </div>
      <div className={styles.actions} data-first-focus>
        {aLinkWorthOpening(notice.customLink) && (
          <Button kind="outlined" wide icon={<LinkIcon />} onClick={() => openANoticeLink(notice.customLink)}>
            Open link
          </Button>
        )}
        {action && (
          <Button wide onClick={() => pages.act()}>
            {action}
          </Button>
        )}
        {!canBeClosed && (
          <p className={styles.note}>
            Your manager asked for this one to stay. It goes when they end it, or when it runs out.
          </p>
        )}
      </div>
    </div>
  );
}
