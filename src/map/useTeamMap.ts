/*
 * Gives a component one TeamMap, opened on mount and closed on unmount. React runs effects in the
 * order they are written, so on mount the map is open before it hears that it is shown.
 */
import { useEffect, useState } from 'react';
import { MapBloc } from '../channel/bloc/MapBloc.ts';
import { PlaceGazetteer } from '../places/gazetteer/PlaceGazetteer.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { openSheetOf } from './openSheetOf.tsx';
import { TeamMap } from './TeamMap.ts';

export function useTeamMap(isSelected: boolean): TeamMap {
  const [map] = useState(make);
  useEffect(() => {
    map.open();
    return () => map.close();
  }, [map]);
  useEffect(() => {
    if (isSelected) void map.shown();
  }, [map, isSelected]);
  return map;
}

const make = () =>
  new TeamMap({
    store: prefs(),
    gazetteer: PlaceGazetteer.instance,
    // MapBloc is looked up anew for each fix, not when the map is made.
    shareFix: (fix) => getIt.get(MapBloc).sendUserLocation(fix),
    openSheetOf,
  });
