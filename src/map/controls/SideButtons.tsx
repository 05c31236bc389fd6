/*
 * Offers the map's round side buttons: the way to the colleague finder, a view of everybody, and a
 * jump to one's own position. The first opens another page, while the other two act on the map
 * passed in. The promises of the page change and of the jump are dropped with `void`, so nothing
 * here waits for them.
 */
import FinderIcon from '~icons/material-symbols/explore-outline-rounded';
import EverybodyIcon from '~icons/material-symbols/groups-rounded';
import WhereIAmIcon from '~icons/material-symbols/my-location-rounded';
import { usePermissions } from '../../account/rights/usePermissions.ts';
import { Pages } from '../../ui/pages/Pages.ts';
import { finderPath } from '../finder/finderPath.ts';
import type { TeamMap } from '../TeamMap.ts';
import { MapButton } from './MapButton.tsx';
import styles from './SideButtons.module.css';

export function SideButtons({ map }: { map: TeamMap }) {
  // Without this right the finder button is left out altogether, not shown disabled.
  const { findTeammate } = usePermissions();
  return (
    <div className={styles.buttons}>
      {findTeammate && (
        <MapButton
          kind="ringed"
          label="Find a colleague"
          icon={<FinderIcon />}
          onTap={() => void Pages.goTo(finderPath)}
        />
      )}
      <MapButton
        kind="ringed"
        label="Show everybody at once"
        icon={<EverybodyIcon />}
        onTap={() => map.fitScopePeople()}
      />
      <MapButton
        kind="ringed"
        label="Go to where I am"
        icon={<WhereIAmIcon />}
        onTap={() => void map.own.goToCurrentLocation()}
      />
    </div>
  );
}
