/*
 * Shows one chip for each scope that the latest positions allow and marks the chosen one. A tap
 * writes to map.scope, from which the TeamMap works out its people again; a scope that is no
 * longer allowed loses its chip with the next answer.
 */
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { GroupChats } from '../../chat/GroupChats.ts';
import { useValue } from '../../ui/useValue.ts';
import { MapPositions } from '../MapPositions.ts';
import type { TeamMap } from '../TeamMap.ts';
import styles from './ScopeChips.module.css';

export function ScopeChips({ map }: { map: TeamMap }) {
  const allowed = MapPositions.allowedScopes(useValue(map.positions));
  const selected = useValue(map.scope);
  const chats = GroupChats.of(useValue(AccountVisit.current));
  // The results of these two calls go unused: they make the chips render again when the team or
  // branch changes, so that teamWord() and branchWord() below are read afresh.
  useValue(chats.team);
  useValue(chats.branch);
  const words = { channel: 'Channel', team: chats.teamWord(), branch: chats.branchWord() };
  return (
    <div className={styles.chips}>
      {allowed.map((scope) => (
        <button
          key={scope}
          type="button"
          className={styles.chip}
          aria-pressed={scope === selected}
          data-testid={`map-scope-${scope}`}
          onClick={({ currentTarget }) => {
            map.scope.next(scope);
            // On a watch, the last one stands half outside.
            currentTarget.scrollIntoView({ block: 'nearest', inline: 'nearest' });
          }}
        >
          {words[scope]}
        </button>
      ))}
    </div>
  );
}
