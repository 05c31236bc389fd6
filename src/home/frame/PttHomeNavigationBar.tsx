import type { CSSProperties } from 'react';
import TalkIcon from '~icons/material-symbols/home-rounded';
import { homeTabs } from '../../navigation/shownTab.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { NavigationEntry, type NavigationProps } from './NavigationEntry.tsx';
import styles from './navigation.module.css';

const orb = 58;

export const PttDockGeometry = {
  height: 62,
  /** How far the orb rises above the dock. */
  orbOverhang: orb / 2 - 6,
};

const measures = {
  '--dock': `${PttDockGeometry.height}px`,
  '--orb': `${orb}px`,
  '--overhang': `${PttDockGeometry.orbOverhang}px`,
} as CSSProperties;

/** The dock of a phone, with the talk orb in its middle. */
export function PttHomeNavigationBar(props: NavigationProps) {
  return (
    <nav className={styles.dock} style={measures} aria-label={t('home.sections')}>
      {homeTabs.map((tab) =>
        tab === 'talk' ? (
          <PttHomeCenterButton key={tab} {...props} />
        ) : (
          <NavigationEntry key={tab} tab={tab} {...props} />
        ),
      )}
    </nav>
  );
}

/** There is no room on a watch for words, or for an orb that rises over the page. */
export function PttWatchNavigationBar(props: NavigationProps) {
  return (
    <nav className={styles.watch} aria-label={t('home.sections')}>
      {homeTabs.map((tab) => (
        <NavigationEntry key={tab} tab={tab} {...props} />
      ))}
    </nav>
  );
}

function PttHomeCenterButton({ shown, rights, onSelect }: NavigationProps) {
  return (
    <button
      type="button"
      className={styles.orb}
      aria-label={t(rights.pttTab ? 'home.talk' : 'home.talkNotAvailable')}
      aria-current={shown === 'talk' ? 'page' : undefined}
      data-closed={!rights.pttTab || undefined}
      onClick={() => onSelect('talk')}
    >
      <TalkIcon aria-hidden="true" />
    </button>
  );
}
