import type { ReactNode } from 'react';
import ArrowBack from '~icons/material-symbols/arrow-back-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { ChatUnreadStore } from '../../chat/ChatUnreadStore.ts';
import { IconButton } from '../../ui/controls/IconButton.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import styles from './ChatPageFrame.module.css';
import type { ChatPagePlace } from './ChatPageProps.ts';

interface ChatPageFrameProps {
  place: ChatPagePlace | undefined;
  onBack: () => void;
  /** The face or the symbol of the conversation. */
  badge: ReactNode;
  title: string;
  /** Stands behind the title. */
  mark?: ReactNode;
  subtitle?: ReactNode;
  /** Where a tap on badge or title leads, and what that is called. */
  about?: { label: string; open: () => void } | undefined;
  actions: ReactNode;
  /** The search field, while a search is open. */
  search?: ReactNode;
  children: ReactNode;
}

/** The header and the ground of a chat page. The conversation itself keeps clear of the keyboard. */
export function ChatPageFrame(props: ChatPageFrameProps) {
  const { place = 'ownPage', onBack, badge, title, mark, subtitle, about, actions, search, children } = props;
  const hasUnread = useValue(ChatUnreadStore.of(useValue(AccountVisit.current)).hasAny);
  // The list would tell.
  const othersWait = hasUnread && place === 'inPlaceOfTheList';
  return (
    <section className={styles.page} data-in-pane={place !== 'ownPage' || undefined} aria-label={title}>
      <header className={styles.header}>
        <IconButton
          data-testid="page-back"
          icon={
            <span className={styles.back}>
              <ArrowBack aria-hidden="true" />
              {othersWait && <span className={styles.mark} />}
            </span>
          }
          label="Back"
          aria-description={othersWait ? t('home.unread') : undefined}
          onClick={onBack}
        />
        <div className={styles.who}>
          <span className={styles.badge}>{badge}</span>
          <div className={styles.words}>
            <div className={styles.titleLine}>
              <h1 className={styles.title} dir="auto">
                {title}
              </h1>
              {mark}
            </div>
            {subtitle && <p className={styles.subtitle}>{subtitle}</p>}
          </div>
          {about && (
            <button
              type="button"
              className={styles.about}
              aria-label={about.label}
              title={about.label}
              onClick={about.open}
            />
          )}
        </div>
        <div className={styles.actions}>{actions}</div>
      </header>
      {search && <div className={styles.search}>{search}</div>}
      <div className={styles.body}>{children}</div>
    </section>
  );
}
