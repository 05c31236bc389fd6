/*
 * Draws the lists as tabs above their panels. The selection lives in chosenList, not in the tabs:
 * a press writes the kind there, the new value renders again, and PeopleDirectory.shownOf settles
 * which panel is open.
 */
import { Tabs } from '@base-ui/react/tabs';
import { IsInFront, useIsInFront } from '../../ui/pages/thisPage.ts';
import { useValue } from '../../ui/useValue.ts';
import { MemberList } from './MemberList.tsx';
import type { PeopleActions } from './PeopleActions.ts';
import { PeopleDirectory } from './PeopleDirectory.ts';
import type { PeopleList } from './PeopleList.ts';
import styles from './PeopleTabs.module.css';

interface PeopleTabsProps {
  people: PeopleDirectory;
  actions: PeopleActions;
  lists: readonly PeopleList[];
  isInARoom: boolean;
}

/** A list that is not shown stays mounted, and so keeps the place to which it was scrolled. */
export function PeopleTabs({ lists, ...forTheList }: PeopleTabsProps) {
  const { chosenList } = forTheList.people;
  // Falling back to another list doesn't write to chosenList. Whoever chose 'channel' and leaves
  // it sees another tab, and is back on 'channel' once that list returns.
  const shown = PeopleDirectory.shownOf(lists, useValue(chosenList))?.kind;
  // Hidden panels are mounted too, so each is told whether it is in front: the page must be, and
  // its list must be shown.
  const isInFront = useIsInFront();
  return (
    <Tabs.Root className={styles.tabs} value={shown} onValueChange={(kind) => chosenList.next(kind)}>
      <Tabs.List className={styles.bar} aria-label="People">
        {lists.map(({ kind, label, count }) => (
          <Tabs.Tab key={kind} value={kind} className={styles.tab}>
            <bdi className={styles.label}>{label}</bdi> <span className={styles.count}>{count}</span>
          </Tabs.Tab>
        ))}
      </Tabs.List>
      {lists.map((list) => (
        <Tabs.Panel key={list.kind} value={list.kind} className={styles.panel} keepMounted>
          <IsInFront value={isInFront && list.kind === shown}>
            <MemberList list={list} {...forTheList} />
          </IsInFront>
        </Tabs.Panel>
      ))}
    </Tabs.Root>
  );
}
