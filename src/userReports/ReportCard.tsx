/*
 * Draws one report as a card: its heading and step, a line of facts, the person's words and the
 * answer, if there is one. Texts that the server left out arrive as empty strings, and their parts
 * are then not drawn.
 */
import ClosedIcon from '~icons/material-symbols/check-circle-outline-rounded';
import SentIcon from '~icons/material-symbols/schedule-outline-rounded';
import LookedAtIcon from '~icons/material-symbols/visibility-outline-rounded';
import { Pill } from '../ui/settingsKit/Pill.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import { headingOf, kindWords, type MyReport } from './MyReport.ts';
import styles from './ReportCard.module.css';

/**
 * Has an entry for each step that a report can have, so the lookup in the card needs no fallback.
 */
const steps = {
  sent: [SentIcon, 'var(--secondary)'],
  beingLookedAt: [LookedAtIcon, 'var(--tertiary)'],
  closed: [ClosedIcon, 'var(--primary)'],
} as const;

export function ReportCard({ report }: { report: MyReport }) {
  const { reference, reason, body, statusWords, answer } = report;
  const heading = headingOf(report);
  const step = t(`reports.step.${report.step}`);
  const [StepIcon, colour] = steps[report.step];
  // Missing facts stay in the list as empty strings and are dropped when it is joined.
  const facts = [
    kindWords(report),
    reason,
    dateOf(report.sentAt),
    reference && t('reports.ref', { ref: reference }),
  ];
  return (
    <article className={styles.card} aria-label={`${heading}. ${step}.`}>
      <header>
        <h2>{heading}</h2>
        <Pill
          label={step}
          icon={<StepIcon />}
          foreground={colour}
          background={`color-mix(in srgb, ${colour} 14%, transparent)`}
        />
      </header>
      <p className={styles.muted}>{inOneLine(facts)}</p>
      {body && <p className={styles.body}>{body}</p>}
      {statusWords && <p className={styles.muted}>{statusWords}</p>}
      {answer && (
        <div className={styles.answer}>
          <h3>{inOneLine([t('reports.answer'), dateOf(report.answeredAt)])}</h3>
          <p>{answer}</p>
        </div>
      )}
    </article>
  );
}

/**
 * For example, ['A person', '', '', 'Ref 7'] becomes "A person · Ref 7", with no separator left
 * over for the gaps.
 */
const inOneLine = (facts: string[]) => facts.filter(Boolean).join(' · ');

/**
 * In the device's own time zone. The months are one text with commas, and getMonth counts from 0,
 * so January takes the first name. Of a time such as "14:05:09 GMT" the first five characters are
 * kept: "14:05". The year is not shown.
 */
function dateOf(at: Date | null): string {
  if (!at) return '';
  const month = t('reports.months').split(',')[at.getMonth()];
  return `${at.getDate()} ${month}, ${at.toTimeString().slice(0, 5)}`;
}
