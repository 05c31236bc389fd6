/*
 * Draws the head with the connection status, then one entry for each tab that is not left out.
 * Where the chat is left out, its unread mark moves to the talk entry, so that it isn't lost.
 */
import { type HomeTab, homeTabs } from '../../navigation/shownTab.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { ConnectionStatus } from './ConnectionStatus.tsx';
import { NavigationEntry, type NavigationProps } from './NavigationEntry.tsx';
import styles from './navigation.module.css';
import { standsBesideTalk } from './standsBesideTalk.ts';

/** The rail of a tablet. As a sidebar it leaves out what stands beside the talk screen there. */
export function PttHomeSideNavigation({ sidebar, ...props }: NavigationProps & { sidebar: boolean }) {
  // With sidebar and pttTab both true, chat and people drop out. If either is false, all tabs
  // stay.
  const isLeftOut = (tab: HomeTab) => sidebar && standsBesideTalk(tab, props.rights);
  const tabs = homeTabs.filter((tab) => !isLeftOut(tab));
  return (
    <nav className={styles.side} data-extended={sidebar || undefined} aria-label={t('home.sections')}>
      <div className={styles.head}>
        {sidebar && <p className={styles.product}>{t('app.title')}</p>}
        <ConnectionStatus stacked={!sidebar} />
      </div>
      {tabs.map((tab) => (
        <NavigationEntry key={tab} tab={tab} chatIsAt={isLeftOut('chat') ? 'talk' : 'chat'} {...props} />
      ))}
    </nav>
  );
}
