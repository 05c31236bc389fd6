import { avatarUrlOf } from '../account/pictures/avatarUrlOf.ts';
import { PersonProfileSheet } from '../calls/PersonProfileSheet.tsx';
import { useValue } from '../ui/useValue.ts';
import { MapPoint } from './MapPoint.ts';
import { mapScopes } from './MapPositions.ts';
import type { TeamMap } from './TeamMap.ts';

/** While it is open, it goes on saying what the colleague does. */
export function openSheetOf(colleague: MapPoint, map: Pick<TeamMap, 'positions' | 'scope'>): Promise<void> {
  const { userId, name } = colleague;
  const subtitle = <WhatTheyDo userId={userId} map={map} />;
  return PersonProfileSheet.open({ userId, name, subtitle, avatarUrl: avatarUrlOf(colleague) });
}

function WhatTheyDo({ userId, map }: { userId: number; map: Pick<TeamMap, 'positions' | 'scope'> }) {
  const positions = useValue(map.positions);
  // Whoever has left the channel is still on the team.
  const scopes = [useValue(map.scope), ...mapScopes];
  const now = scopes.flatMap((scope) => positions[scope]).find((one) => one.userId === userId);
  return now && MapPoint.subtitle(now);
}
