import type { ReactNode } from 'react';
import { type Observable, Subscription } from 'rxjs';
import { Button } from '../controls/Button.tsx';
import { ModalTitle } from '../layout/ModalTitle.tsx';
import { showDialog } from '../layout/modals.ts';
import styles from './askQuestion.module.css';

export interface Question {
  key?: string;
  icon?: ReactNode;
  title: string;
  body: ReactNode;
  /** Smaller print under the body. */
  notes?: string[];
  no: { label: string; key?: string };
  /** `danger` is for what can't be taken back. */
  yes: { label: string; key?: string; danger?: boolean; icon?: ReactNode };
  routeName?: string;
  outlastsItsPage?: boolean;
  /** Somebody calls for help: it takes their answer from the first moment. */
  isForHelp?: boolean;
  /** Tells when the person has said yes in another way, perhaps where they don't see the question. */
  saidOtherwise?: Observable<unknown>;
  /** As long as it gives true, a question that was closed is asked again: it may have gone with its page, unread. */
  mustBeAnswered?: () => boolean;
}

/** Asks before something is done. Closing the question counts as no, unless it must be answered. */
export async function askQuestion({
  key,
  icon,
  title,
  body,
  notes,
  no,
  yes,
  routeName,
  outlastsItsPage = false,
  isForHelp = false,
  saidOtherwise,
  mustBeAnswered = () => false,
}: Question): Promise<boolean> {
  const listening = new Subscription();
  const ask = () =>
    showDialog<boolean>(
      (close) => {
        listening.add(saidOtherwise?.subscribe(() => close(true)));
        return (
          <div className={styles.question} data-testid={key}>
            {icon}
            <ModalTitle>{title}</ModalTitle>
            {/* The focus begins at no answer: a second press of the same key would give it. */}
            <p data-first-focus={isForHelp || undefined}>{body}</p>
            {notes?.map((note) => (
              <small key={note}>{note}</small>
            ))}
            <div className={styles.answers}>
              <Button kind="text" data-testid={no.key} onClick={() => close(false)}>
                {no.label}
              </Button>
              <Button
                kind={yes.danger ? 'danger' : 'filled'}
                icon={yes.icon}
                data-testid={yes.key}
                data-sure-press={isForHelp || undefined}
                onClick={() => close(true)}
              >
                {yes.label}
              </Button>
            </div>
          </div>
        );
      },
      { maxWidth: 400, outlastsItsPage, isForHelp, ...(routeName && { routeName }) },
    );
  let answer = await ask();
  while (answer === undefined && mustBeAnswered()) answer = await ask();
  listening.unsubscribe();
  return answer ?? false;
}
