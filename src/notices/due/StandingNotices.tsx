import { useEffect, useState } from 'react';
import NoticeIcon from '~icons/material-symbols/campaign-rounded';
import OpenIcon from '~icons/material-symbols/keyboard-arrow-down-rounded';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { Button } from '../../ui/controls/Button.tsx';
import type { AppResponsive } from '../../ui/layout/AppResponsive.ts';
import { useResponsive } from '../../ui/layout/useResponsive.ts';
import { useNow } from '../../ui/useNow.ts';
import { useValue } from '../../ui/useValue.ts';
import type { NoticeItemEntity } from '../NoticeItemEntity.ts';
import { NoticesBloc } from '../NoticesBloc.ts';
import { NoticeLink } from './NoticeLink.tsx';
import styles from './StandingNotices.module.css';

/** In a lower window the words would make the talk button smaller. */
export const hasRoomForTheWords = ({ height, textScale }: AppResponsive): boolean =>
  height / textScale >= 700;

/**
 * What must stay until an operator ends it. It takes room from the tabs and lies over none of them, so that nobody is
 * kept from the radio or from calling for help. Where there is little room, its title alone is there until it is pressed.
 */
export function StandingNotices() {
  const bloc = NoticesBloc.of(useValue(AccountVisit.current));
  const notices = useStanding(bloc);
  const window = useResponsive();
  const [known, setKnown] = useState<readonly string[]>([]);
  const [chosen, choose] = useState('');
  const [opened, setOpened] = useState<Readonly<Record<string, boolean>>>({});

  const ids = notices.map(({ uniqueId }) => uniqueId);
  const isNew = ids.find((id) => !known.includes(id));
  if (isNew) {
    setKnown([...known, ...ids]);
    choose(isNew);
  }
  const at = Math.max(0, ids.indexOf(chosen));
  const notice = notices[at];
  const isOpen = notice !== undefined && (opened[notice.uniqueId] ?? hasRoomForTheWords(window));
  const unfolded = isOpen ? notice.uniqueId : null;
  useEffect(() => bloc.unfolds(unfolded), [bloc, unfolded]);
  if (!notice) return null;

  const next = notices[at + 1] ?? notices[0];
  return (
    <section className={styles.notice} aria-label="Announcements">
      <div role="alert" aria-live={bloc.isBeingTold(notice) ? 'off' : 'assertive'}>
        <h2>
          <button
            type="button"
            className={styles.title}
            aria-expanded={isOpen}
            onClick={() => setOpened({ ...opened, [notice.uniqueId]: !isOpen })}
          >
            <NoticeIcon aria-hidden="true" />
            <span dir="auto">{notice.title}</span>
            {notices.length > 1 && <small>{`${at + 1} of ${notices.length}`}</small>}
            <OpenIcon aria-hidden="true" className={styles.arrow} />
          </button>
        </h2>
      </div>
      {isOpen && (
        <div key={notice.uniqueId} className={styles.words}>
          <p dir="auto">{notice.description}</p>
          <NoticeLink notice={notice} />
          {next && next !== notice && (
            <Button kind="outlined" onClick={() => choose(next.uniqueId)}>
              Next
            </Button>
          )}
          <p className={styles.note}>
            Your manager asked for this one to stay. It goes when they end it, or when it runs out.
          </p>
        </div>
      )}
    </section>
  );
}

/** It asks the clock again and again, since one long timer would stand still while the phone sleeps. */
function useStanding(bloc: NoticesBloc): readonly NoticeItemEntity[] {
  useValue(bloc.notices);
  const { standing } = bloc;
  useNow(standing.some(({ endsAt }) => endsAt !== null) ? 1000 : 60_000);
  return standing;
}
