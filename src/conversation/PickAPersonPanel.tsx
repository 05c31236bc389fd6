/*
 * Loads a list of people once, narrows it by what is typed, and hands the person pressed to the
 * caller. The search field stays in place throughout, while the space below it shows one of three
 * things: the wait, a sentence saying why there is nobody, or the list. Choosing changes nothing
 * here; closing the panel or going on is up to `onPick`.
 */
import { useState } from 'react';
import type { PeerCard } from '../messages/PeerCard.ts';
import { InlineSearchField } from '../ui/elements/InlineSearchField.tsx';
import { UserHandle } from '../ui/elements/UserHandle.tsx';
import { Waiting } from '../ui/elements/Waiting.tsx';
import { PersonFace } from './bubbles/PersonFace.tsx';
import styles from './PickAPersonPanel.module.css';
import { peopleMatching } from './peopleMatching.ts';
import { useLoaded } from './useLoaded.ts';

interface PickAPersonPanelProps {
  /** Asked once. Null when the server could not say. */
  load: () => Promise<readonly PeerCard[] | null>;
  /** Said when there is nobody at all. */
  nobody: string;
  onPick: (person: PeerCard) => void;
  /** For a sheet that grows to make room for the keyboard. */
  onSearchTap?: () => void;
}

/** Colleagues to choose one from. It keeps its height while a search narrows the list. */
export function PickAPersonPanel({ load, nobody, onPick, onSearchTap }: PickAPersonPanelProps) {
  // Undefined while loading, null when it failed. Both count as an empty list for the search, so
  // the two are told apart further down.
  const people = useLoaded(load);
  const [search, setSearch] = useState('');

  const shown = peopleMatching(people ?? [], search);
  // Spaces alone are no search: with nobody to show they still give the caller's own sentence.
  const whyNobody = search.trim() ? 'Nobody by that name or ID.' : nobody;
  return (
    <div className={styles.panel}>
      <search className={styles.search} onFocus={onSearchTap}>
        <InlineSearchField hint="Search by name or ID" text={search} onChanged={setSearch} />
      </search>
      {people === undefined ? (
        <Waiting label="Loading people" />
      ) : shown.length === 0 ? (
        <p className={styles.instead} role="status">
          {people ? whyNobody : 'That could not be loaded just now.'}
        </p>
      ) : (
        <ul className={styles.list}>
          {shown.map((person) => (
            <li key={person.userId}>
              <button type="button" className={styles.person} onClick={() => onPick(person)}>
                <PersonFace
                  userId={person.userId}
                  name={person.displayName}
                  hasAvatar={person.hasAvatar}
                  size={40}
                />
                <span className={styles.names}>
                  <bdi className={styles.name}>{person.displayName}</bdi>
                  <UserHandle handle={person.handle} size={12} />
                </span>
              </button>
            </li>
          ))}
        </ul>
      )}
    </div>
  );
}
