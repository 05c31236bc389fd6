/*
 * Offers the three sides of the search as toggles, with the numbers of people and messages in
 * their labels. The chosen side belongs to the caller: a press only reports through onChanged, and
 * the group follows the side it is given.
 */
import { Toggle } from '@base-ui/react/toggle';
import { ToggleGroup } from '@base-ui/react/toggle-group';
import MessagesIcon from '~icons/material-symbols/forum-outline-rounded';
import AllIcon from '~icons/material-symbols/manage-search-rounded';
import PeopleIcon from '~icons/material-symbols/person-search-outline-rounded';
import type { SearchSide } from './SearchSide.ts';
import styles from './WhichSideOfTheSearch.module.css';

interface WhichSideOfTheSearchProps {
  side: SearchSide;
  onChanged: (side: SearchSide) => void;
  people: number;
  messages: number;
  searchingMessages: boolean;
}

export function WhichSideOfTheSearch(props: WhichSideOfTheSearchProps) {
  const { side, onChanged, people, messages, searchingMessages } = props;
  // While messages are still being searched, their number is left out: 12 found reads "Messages
  // 12" only afterwards.
  const segments = [
    ['everything', AllIcon, 'All'],
    ['people', PeopleIcon, `People ${people}`],
    ['messages', MessagesIcon, searchingMessages ? 'Messages' : `Messages ${messages}`],
  ] as const;
  // Each toggle reports its own value whether it is pressed or released, so pressing the chosen
  // side reports that side again and never leaves none chosen.
  return (
    <ToggleGroup
      aria-label="What to show"
      className={styles.sides}
      data-testid="which-side-of-the-search"
      value={[side]}
    >
      {segments.map(([value, Icon, label]) => (
        <Toggle key={value} className={styles.side} value={value} onPressedChange={() => onChanged(value)}>
          <Icon aria-hidden="true" />
          {label}
        </Toggle>
      ))}
    </ToggleGroup>
  );
}
