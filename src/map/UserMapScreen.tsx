/*
 * Lays out the team map: controls on top, side buttons and talk area while no search is open, and
 * the map with the own pin and the colleagues' pins. The TeamMap from useTeamMap holds the state;
 * this screen reads its fix and search through useValue and hands the same map to the controls and
 * pins. The camera goes the other way, from SlippyMap back into the TeamMap.
 */
import type { CSSProperties } from 'react';
import { PlaceGazetteer } from '../places/gazetteer/PlaceGazetteer.ts';
import { MapMarker } from '../places/map/MapMarker.tsx';
import { SlippyMap } from '../places/map/SlippyMap.tsx';
import { AppBottomChrome } from '../ui/layout/AppBottomChrome.tsx';
import { useResponsive } from '../ui/layout/useResponsive.ts';
import { useBackStop } from '../ui/pages/thisPage.ts';
import { useValue } from '../ui/useValue.ts';
import { SideButtons } from './controls/SideButtons.tsx';
import { TalkArea } from './controls/TalkArea.tsx';
import { TopControls } from './controls/TopControls.tsx';
import { MapLocationPin } from './pins/MapLocationPin.tsx';
import { PeoplePins } from './pins/PeoplePins.tsx';
import styles from './UserMapScreen.module.css';
import { useNight } from './useNight.ts';
import { useTeamMap } from './useTeamMap.ts';

/**
 * The centre for as long as map.own.fix is null; no own pin is drawn then.
 */
const withoutAFix = { latitude: 52.2215, longitude: 5.2913 };

interface UserMapScreenProps {
  /** Its tab is the chosen one. */
  isSelected: boolean;
  onBack?: () => void;
}

/** Where the colleagues are and what they do, with a talk button of its own. */
export function UserMapScreen({ isSelected, onBack }: UserMapScreenProps) {
  const map = useTeamMap(isSelected);
  const fix = useValue(map.own.fix);
  const isSearching = useValue(map.search.isOpen);
  const [isNight, toggleNight] = useNight();
  useBackStop(() => map.search.close());

  // CSSProperties has no room for custom property names, hence the own key type here and the cast
  // below.
  const measures: Record<`--${string}`, string> = {
    '--side': `${useResponsive().gutter}px`,
    '--foot': AppBottomChrome.roomFor(0),
  };
  return (
    <div className={styles.screen} style={measures as CSSProperties} data-night={isNight || undefined}>
      <TopControls map={map} isNight={isNight} onToggleNight={toggleNight} onBack={onBack} />
      {!isSearching && (
        <>
          <SideButtons map={map} />
          <TalkArea />
        </>
      )}
      <SlippyMap
        label="Team map"
        centre={fix ?? withoutAFix}
        zoom={5}
        look={isNight ? 'night' : 'day'}
        background={isNight ? '#0a130e' : '#eaf1e6'}
        alsoCredit={isSearching ? PlaceGazetteer.credit : ''}
        onCamera={(camera) => {
          // Until this has run, the TeamMap's camera is null and its moves do nothing.
          map.camera = camera;
        }}
      >
        {fix && (
          <MapMarker at={fix}>
            <MapLocationPin label="you" />
          </MapMarker>
        )}
        <PeoplePins map={map} />
      </SlippyMap>
    </div>
  );
}
