import { useEffect, useState } from 'react';
import { avatarUrlOf } from '../account/pictures/avatarUrlOf.ts';
import { PersonProfileSheet } from '../calls/PersonProfileSheet.tsx';
import { MapBloc } from '../channel/bloc/MapBloc.ts';
import { PlaceGazetteer } from '../places/gazetteer/PlaceGazetteer.ts';
import { getIt } from '../services.ts';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { MapPoint } from './MapPoint.ts';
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
    shareFix: (fix) => getIt.get(MapBloc).sendUserLocation(fix),
    openSheetOf(colleague) {
      const { userId, name } = colleague;
      const subtitle = MapPoint.subtitle(colleague);
      void PersonProfileSheet.open({ userId, name, subtitle, avatarUrl: avatarUrlOf(colleague) });
    },
  });
