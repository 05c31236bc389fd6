import { useState } from 'react';
import { useLocation } from 'react-router';
import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { OwnSosBar } from '../talk/sos/OwnSosBar.tsx';
import { PageStack } from '../ui/pages/PageStack.tsx';
import { useValue } from '../ui/useValue.ts';
import { PttHomeShell } from './PttHomeShell.tsx';
import styles from './PttSessionGate.module.css';

/** The frame with the pages that lie over it. All of them begin anew with each account's visit, and only then. */
export function PttSessionGate() {
  // A page may have changed what the frame shows, such as the person's name.
  useLocation();
  const visit = useValue(AccountVisit.current);
  // Between two visits there is nobody to begin anything for.
  const [drawn, setDrawn] = useState({ visit, count: 0 });
  if (visit && visit !== drawn.visit) setDrawn({ visit, count: drawn.count + 1 });
  return (
    <div className={styles.window}>
      <OwnSosBar />
      <div className={styles.pages}>
        <PageStack key={drawn.count}>
          <PttHomeShell />
        </PageStack>
      </div>
    </div>
  );
}
