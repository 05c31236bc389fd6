/*
 * Lays out a view that is reached from the sign-in form: the server line, a heading, an optional
 * introduction, the form and the way back. The form and the back button are exported too, so they
 * can stand without this frame. Both read the busy flag from the same flow state, while a submit
 * goes up to the caller's handler.
 */
import { type ReactNode, useId } from 'react';
import BackIcon from '~icons/material-symbols/arrow-back-rounded';
import { Button } from '../../ui/controls/Button.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { useValue } from '../../ui/useValue.ts';
import { NoticeCard } from './NoticeCard.tsx';
import { ServerLine } from './ServerLine.tsx';
import type { SignInFlow } from './SignInFlow.ts';
import styles from './SignInPanel.module.css';

interface SignInPanelProps {
  flow: SignInFlow;
  title: string;
  /** What happens here, before anything is asked. */
  intro?: ReactNode;
  /** The fields. */
  children: ReactNode;
  /**
   * Shown on the button as it comes, so it has to be translated already.
   */
  submit: string;
  onSubmit: () => void;
}

/** One of the ways in that start from the sign-in form, and lead back there. */
export function SignInPanel({ flow, title, intro, children, submit, onSubmit }: SignInPanelProps) {
  // Ties the section's label to its heading; a fixed id would clash if two panels were on one
  // page.
  const id = useId();
  return (
    <section className={styles.panel} aria-labelledby={id}>
      <ServerLine flow={flow} />
      <h2 id={id} className={styles.title} tabIndex={-1}>
        {title}
      </h2>
      {intro}
      <EntryForm flow={flow} submit={submit} onSubmit={onSubmit}>
        {children}
      </EntryForm>
      <BackToSignIn flow={flow} />
    </section>
  );
}

export function BackToSignIn({ flow }: { flow: SignInFlow }) {
  // While the flow is busy this way back is closed.
  const { busy } = useValue(flow.state);
  return (
    <Button
      kind="text"
      wide
      disabled={busy}
      icon={<BackIcon aria-hidden="true" />}
      onClick={() => flow.back()}
    >
      {t('signIn.backToSignIn')}
    </Button>
  );
}

type EntryFormProps = Pick<SignInPanelProps, 'flow' | 'children' | 'submit' | 'onSubmit'>;

/** Fields, what was wrong with the last attempt, and the button for the next one. */
export function EntryForm({ flow, children, submit, onSubmit }: EntryFormProps) {
  // Only a notice of kind 'error' appears in this form; an 'info' one is passed over here.
  const { busy, notice } = useValue(flow.state);
  return (
    <form
      className={styles.form}
      noValidate
      onSubmit={(event) => {
        // Without this the browser would send the form itself and load the page anew, losing what
        // the flow holds in memory.
        event.preventDefault();
        onSubmit();
      }}
    >
      {children}
      {notice?.kind === 'error' && <NoticeCard notice={notice} />}
      <Button type="submit" big wide busy={busy}>
        {submit}
      </Button>
    </form>
  );
}
