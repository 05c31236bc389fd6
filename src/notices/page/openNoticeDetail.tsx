/*
 * Shows one notice in a dialog, with its title, its text and the actions that apply to it. An
 * unread notice can be marked as read through the bloc, which also closes the dialog. A link is
 * offered only if `aLinkWorthOpening` accepts it, and opening it does not close the dialog from
 * here.
 */
import TickIcon from '~icons/material-symbols/check-rounded';
import CloseIcon from '~icons/material-symbols/close-rounded';
import LinkIcon from '~icons/material-symbols/link-rounded';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { ZelkActionCard } from '../../ui/elements/ZelkActionCard.tsx';
import { ModalTitle } from '../../ui/layout/ModalTitle.tsx';
import { showDialog } from '../../ui/layout/modals.ts';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import type { NoticesBloc } from '../NoticesBloc.ts';
import { aLinkWorthOpening, openANoticeLink } from '../openANoticeLink.ts';
import styles from './happened.module.css';

/**
 * Opening or closing the dialog marks nothing here: the notice stays unread until the card is
 * pressed.
 */
export function openNoticeDetail(notice: NoticeItemEntity, bloc: NoticesBloc): Promise<void> {
  return showDialog(
    (close) => (
      <div className={styles.opened}>
        <header>
          <ModalTitle className={styles.title}>{notice.title}</ModalTitle>
          <IconButton label="Close" icon={<CloseIcon aria-hidden="true" />} onClick={() => close()} />
        </header>
        <p dir="auto" className={styles.body} data-first-focus>
          {notice.description}
        </p>
        {!notice.read && (
          <ZelkActionCard
            title="Mark as read"
            icon={TickIcon}
            onTap={() => {
              // The marking is not waited for, so the dialog closes at once.
              void bloc.markRead(notice.uniqueId);
              close();
            }}
          />
        )}
        {aLinkWorthOpening(notice.customLink) && (
          <ZelkActionCard
            title="Open link"
            icon={LinkIcon}
            chevron
            onTap={() => openANoticeLink(notice.customLink)}
          />
        )}
      </div>
    ),
    { maxWidth: 400 },
  );
}
