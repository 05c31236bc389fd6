/*
 * Lists what a map search has found, people first and places second, and draws nothing until there
 * is both a query and a hit. The query, the people and the places are read from the map as live
 * values, so the panel redraws when one of them changes. A tapped row hands its person or place
 * back to the map, which does the moving.
 */
import type { ReactNode } from 'react';
import CountryIcon from '~icons/material-symbols/flag-outline-rounded';
import CityIcon from '~icons/material-symbols/location-city-rounded';
import PlaceIcon from '~icons/material-symbols/location-on-outline-rounded';
import ProvinceIcon from '~icons/material-symbols/map-outline-rounded';
import OfflineIcon from '~icons/material-symbols/person-outline-rounded';
import OnlineIcon from '~icons/material-symbols/person-pin-circle-rounded';
import ContinentIcon from '~icons/material-symbols/public';
import SosIcon from '~icons/material-symbols/sos-rounded';
import { GazetteerPlace } from '../../places/gazetteer/GazetteerPlace.ts';
import { useValue } from '../../ui/useValue.ts';
import { MapPoint } from '../MapPoint.ts';
import type { TeamMap } from '../TeamMap.ts';
import styles from './SearchResults.module.css';

/**
 * Looked up by a place's `k`; a value without an entry here gets the general place pin.
 */
const placeIcons: Readonly<Record<string, ReactNode>> = {
  continent: <ContinentIcon />,
  country: <CountryIcon />,
  province: <ProvinceIcon />,
  city: <CityIcon />,
};

export function SearchResults({ map }: { map: TeamMap }) {
  // A query of nothing but spaces counts as not asked. The three values are read before the early
  // return, because hooks must run in the same order on each render.
  const isAsked = useValue(map.search.text).trim() !== '';
  const people = useValue(map.people);
  const places = useValue(map.search.places);
  if (!isAsked || people.length + places.length === 0) return null;
  return (
    <div className={styles.panel}>
      <Group label="People">
        {people.map((person) => (
          <Row
            key={person.userId}
            icon={iconOf(person)}
            name={person.name}
            subtitle={MapPoint.subtitle(person)}
            onTap={() => map.goToPerson(person)}
          />
        ))}
      </Group>
      <Group label="Places">
        {places.map((place) => (
          <Row
            key={[place.k, place.n, place.la, place.lo].join()}
            icon={placeIcons[place.k] ?? <PlaceIcon />}
            name={place.n}
            subtitle={GazetteerPlace.subtitle(place)}
            onTap={() => map.goToPlace(place)}
          />
        ))}
      </Group>
    </div>
  );
}

/**
 * An SOS outranks being online, but both show only where the status is visible: a person with
 * `sos` true and `statusVisible` false gets the offline icon.
 */
function iconOf({ statusVisible, sos, online }: MapPoint): ReactNode {
  if (statusVisible && sos) return <SosIcon className={styles.sos} />;
  return statusVisible && online ? <OnlineIcon /> : <OfflineIcon />;
}

/**
 * Leaves out the heading along with the rows when the list is empty. The length check relies on
 * `children` being the one mapped array.
 */
function Group({ label, children }: { label: string; children: ReactNode[] }) {
  if (children.length === 0) return null;
  return (
    <section className={styles.group} aria-label={label}>
      <h2>{label}</h2>
      {children}
    </section>
  );
}

interface RowProps {
  icon: ReactNode;
  name: string;
  subtitle: string;
  onTap: () => void;
}

function Row({ icon, name, subtitle, onTap }: RowProps) {
  return (
    <button type="button" className={styles.row} onClick={onTap}>
      {icon}
      <span>
        <b>{name}</b> <small>{subtitle}</small>
      </span>
    </button>
  );
}
