import { useEffect, useRef } from 'react';
import { Spinner } from '../../ui/controls/Spinner.tsx';
import { useValue } from '../../ui/useValue.ts';
import { lastDirectory } from '../lastDirectory.ts';
import type { DirectoryLoading } from './DirectoryLoading.ts';
import styles from './MemberList.module.css';

/** Asks for the branch's next page as it comes into view. After a failure: when it does so anew, or on a refresh. */
export function LoadMoreRow({ loading }: { loading: DirectoryLoading }) {
  const row = useRef<HTMLDivElement>(null);
  const directory = useValue(lastDirectory);
  const hasFailed = useValue(loading.nextPage) === 'failed';
  // A refresh that brings the same answer leaves the directory as it is.
  const isLoading = useValue(loading.outcome) === 'loading';

  useEffect(() => {
    if (!row.current || !directory || isLoading) return;
    const observer = new IntersectionObserver((entries) => {
      if (entries.at(-1)?.isIntersecting) void loading.loadMore();
    });
    observer.observe(row.current);
    return () => observer.disconnect();
  }, [loading, directory, isLoading]);

  if (!directory?.paging?.more) return null;
  return (
    <div ref={row} className={styles.more} data-testid="people-load-more">
      {hasFailed ? 'More people could not be loaded.' : <Spinner />}
    </div>
  );
}
