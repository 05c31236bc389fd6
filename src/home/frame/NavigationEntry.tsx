import type { AppPermissions } from '../../account/rights/AppPermissions.ts';
import type { HomeTab } from '../../navigation/shownTab.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { tabIsOpenFor, whyThisSectionIsShut } from '../HomeTabs.ts';
import { homeTabSpecs } from '../homeTabSpecs.tsx';
import styles from './navigation.module.css';

/** What the dock, the side navigation and the watch's bar all draw from. */
export interface NavigationProps {
  shown: HomeTab;
  rights: AppPermissions;
  news: boolean;
  unreadChat: boolean;
  onSelect: (tab: HomeTab) => void;
}

interface NavigationEntryProps extends NavigationProps {
  tab: HomeTab;
  /** Where the chat is to be found. */
  chatIsAt?: HomeTab;
}

/**
 * A closed one can be pressed all the same: the person is then told why it is closed. A screen reader can't press it, and
 * reads that.
 */
export function NavigationEntry(props: NavigationEntryProps) {
  const { tab, shown, rights, news, unreadChat, onSelect, chatIsAt = 'chat' } = props;
  const { icon: Icon, label } = homeTabSpecs[tab];
  const name = t(tab === 'talk' ? 'home.talk' : label);
  const isOpen = tabIsOpenFor(tab, rights);
  const mark =
    (tab === chatIsAt && unreadChat && t('home.unread')) || (tab === 'me' && news && t('home.news'));
  return (
    <button
      type="button"
      className={styles.entry}
      aria-label={name}
      aria-description={(isOpen ? mark : whyThisSectionIsShut(tab, rights)) || undefined}
      aria-current={tab === shown ? 'page' : undefined}
      aria-disabled={!isOpen || undefined}
      onClick={() => onSelect(tab)}
    >
      <span className={styles.symbol}>
        <Icon aria-hidden="true" />
        {mark && <span className={styles.mark} />}
      </span>
      <span className={styles.label}>{name}</span>
    </button>
  );
}
