/*
 * Lays out the controls along the top of the map: back, scope, search and day or night, with the
 * search panel and a server notice below. Whether the search is open lives in the map's own search
 * object, so the button here and anything else that opens or closes it stay in step. Day or night
 * is kept by the parent, which is told of a tap and passes the new state down.
 */
import BackIcon from '~icons/material-symbols/arrow-back-rounded';
import CloseIcon from '~icons/material-symbols/close-rounded';
import NoServerIcon from '~icons/material-symbols/cloud-off-rounded';
import NightIcon from '~icons/material-symbols/dark-mode-rounded';
import DayIcon from '~icons/material-symbols/light-mode-rounded';
import SearchIcon from '~icons/material-symbols/search-rounded';
import { useValue } from '../../ui/useValue.ts';
import type { TeamMap } from '../TeamMap.ts';
import { MapButton } from './MapButton.tsx';
import { ScopeChips } from './ScopeChips.tsx';
import { SearchField } from './SearchField.tsx';
import { SearchResults } from './SearchResults.tsx';
import styles from './TopControls.module.css';

interface TopControlsProps {
  map: TeamMap;
  isNight: boolean;
  onToggleNight: () => void;
  /**
   * When undefined, the back button is not drawn.
   */
  onBack: (() => void) | undefined;
}

export function TopControls({ map, isNight, onToggleNight, onBack }: TopControlsProps) {
  const { search } = map;
  // One value drives the icon, the label and the tap of the search button, and also mounts the
  // field and results, which are gone from the page once the search closes.
  const isSearching = useValue(search.isOpen);
  const notice = useValue(map.serverNotice);
  return (
    <div className={styles.controls}>
      <div className={styles.row}>
        {onBack && <MapButton label="Back" icon={<BackIcon />} onTap={onBack} />}
        <ScopeChips map={map} />
        <MapButton
          label={isSearching ? 'Close the search' : 'Search the map'}
          icon={isSearching ? <CloseIcon /> : <SearchIcon />}
          onTap={() => (isSearching ? search.close() : search.open())}
        />
        <MapButton
          label={isNight ? 'Show the map in daylight' : 'Show the map at night'}
          icon={isNight ? <DayIcon /> : <NightIcon />}
          onTap={onToggleNight}
        />
      </div>
      {isSearching && (
        <>
          <SearchField search={search} />
          <SearchResults map={map} />
        </>
      )}
      {notice && (
        <p className={styles.notice} role="status">
          <NoServerIcon aria-hidden="true" />
          {notice}
        </p>
      )}
    </div>
  );
}
