import { useState } from 'react';
import { Subscription } from 'rxjs';
import NoticeIcon from '~icons/material-symbols/campaign-rounded';
import CloseIcon from '~icons/material-symbols/close-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showDialog } from '../../ui/layout/modals.ts';
import { NotYetRead } from '../../ui/layout/NotYetRead.tsx';
import { useValue } from '../../ui/useValue.ts';
import { NoticeLink } from './NoticeLink.tsx';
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
      opensByItself: true,
    },
  );
  void closed.then(() => showing.closed || pages.close());
  return showing;
}

/** Each notice is read from its beginning, however far the one before was scrolled. */
function scrollToIt(header: HTMLElement | null): void {
  header?.scrollIntoView({ block: 'end' });
}

function NoticesDialog({ pages }: { pages: NoticePages }) {
  const now = useValue(pages.page);
  // The last page stays while the dialog fades out.
  const [page, setPage] = useState(now);
  if (now && now !== page) setPage(now);
  if (!page) return null;
  const { notice, action } = page;
  return (
    <div className={styles.dialog}>
      <header key={notice.uniqueId} ref={scrollToIt} className={styles.header}>
        <NoticeIcon aria-hidden="true" />
        <ModalTitle className={styles.heading}>Announcements</ModalTitle>
        <IconButton label="Close" icon={<CloseIcon aria-hidden="true" />} onClick={() => pages.close()} />
        <NotYetRead />
      </header>
      {/* Not a button: it would scroll a long notice to its end, and take the next press of the talk key. */}
      <div aria-live="polite" className={styles.words} data-first-focus>
        <h3 dir="auto">{notice.title}</h3>
        <p dir="auto">{notice.description}</p>
      </div>
      <div className={styles.actions}>
        <NoticeLink notice={notice} />
        <Button wide onClick={() => pages.act()}>
          {action}
        </Button>
      </div>
    </div>
  );
}
