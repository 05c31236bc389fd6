/*
 * Shows the report form and keeps what is written in two places: React state feeds the fields, and
 * the caller's draft object gets a copy that is still there when the form is opened again. Edits
 * of the four parts go through change, which updates both. Sending first empties the words in the
 * draft and then waits for send. On true the sheet closes; on false the words return to the draft,
 * unless newer ones stand there, and the fields open again.
 */
import { useRef, useState } from 'react';
import ConversationIcon from '~icons/material-symbols/chat-bubble-outline-rounded';
import OtherIcon from '~icons/material-symbols/help-outline-rounded';
import InfoIcon from '~icons/material-symbols/info-outline-rounded';
import ChannelIcon from '~icons/material-symbols/podcasts-rounded';
import SendIcon from '~icons/material-symbols/send-rounded';
import AppIcon from '~icons/material-symbols/smartphone-outline';
import { prefs } from '../storage/SharedPrefsStorageService.ts';
import { Button } from '../ui/controls/Button.tsx';
import { ChoiceCard } from '../ui/controls/Choice.tsx';
import { TextField } from '../ui/controls/TextField.tsx';
import { SheetHeading } from '../ui/layout/SheetHeading.tsx';
import { t } from '../ui/texts/PttLocalizations.ts';
import type { ReportKind, WrittenReport } from './CustomerReportService.ts';
import { PictureRow } from './PictureRow.tsx';
import styles from './ReportComposerSheet.module.css';

const kinds = [
  ['app', AppIcon],
  ['channel', ChannelIcon],
  ['conversation', ConversationIcon],
  ['other', OtherIcon],
] as const;

/** What was written and not sent yet. Without words, the rest doesn't count. */
export interface ReportDraft {
  kind: ReportKind;
  title: string;
  body: string;
  picture: File | null;
}

/**
 * Spaces alone are no words, and neither is a picture: a draft with only a picture counts as blank
 * and can't be sent.
 */
const hasWords = ({ title, body }: ReportDraft) => Boolean(title.trim() || body.trim());

/** What somebody writes from a chat is about that, whatever they had begun before. */
function takeUp(draft: ReportDraft, presetKind: ReportKind): ReportDraft {
  // A picture left over without words is dropped here, so it can't slip into the next report
  // unnoticed.
  if (!hasWords(draft)) return { kind: presetKind, title: '', body: '', picture: null };
  // A begun draft of kind 'other' becomes 'channel' when the form is opened with 'channel', but
  // stays 'other' when it is opened with 'app', which is also what writeAReport takes when no kind
  // is given.
  return { ...draft, kind: presetKind === 'app' ? draft.kind : presetKind };
}

interface ReportComposerSheetProps {
  presetKind: ReportKind;
  /** Outlasts the sheet. */
  draft: ReportDraft;
  /** False when the report did not go: then what was written stays for another try. */
  send: (report: WrittenReport) => Promise<boolean>;
  close: () => void;
}

export function ReportComposerSheet({ presetKind, draft, send, close }: ReportComposerSheetProps) {
  // Taken up once, on the first render. The draft itself isn't touched yet: a preset kind reaches
  // it with the first change.
  const [written, setWritten] = useState(() => takeUp(draft, presetKind));
  const [isSending, setIsSending] = useState(false);
  const { kind, title, body, picture } = written;
  const isBlank = !hasWords(written);
  /** Then it is no draft, though its picture may still come. */
  const isSent = useRef(false);

  /** All of it is kept: an earlier report that has failed meanwhile may stand in the draft. */
  const change = (part: Partial<ReportDraft>) =>
    setWritten((now) => {
      const next = { ...now, ...part };
      if (!isSent.current) Object.assign(draft, next);
      return next;
    });

  async function submit() {
    setIsSending(true);
    // An empty string for the other kinds, and also when no active channel is stored.
    const channelId = (kind === 'channel' && prefs().getStringValue('active_channel_id')) || '';
    // Set before the wait, so that a picture arriving during it goes into the form's state only
    // and not into a draft whose report is on its way.
    isSent.current = true;
    // Emptied before the answer is known: somebody who closes the sheet and opens it again
    // meanwhile starts with a blank form instead of the same report.
    Object.assign(draft, { title: '', body: '' });
    if (await send({ kind, title: title.trim(), body: body.trim(), channelId, picture })) return close();
    isSent.current = false;
    // They may be writing the next one by now.
    if (!hasWords(draft)) {
      // These are the words as they stood when the button was pressed. The empty change after it
      // then copies the newest state over them, which differs at most by what came during the
      // sending.
      Object.assign(draft, written);
      // With a picture that has come meanwhile.
      change({});
    }
    setIsSending(false);
  }

  return (
    <div className={styles.sheet}>
      <SheetHeading title={t('me.report.title')} subtitle={t('reports.form.intro')} />
      <div className={styles.form}>
        <fieldset className={styles.kinds}>
          <legend>{t('reports.form.about')}</legend>
          {kinds.map(([one, Icon]) => (
            <ChoiceCard
              key={one}
              group="report-kind"
              icon={<Icon aria-hidden="true" />}
              label={t(`reports.kind.${one}`)}
              about={t(`reports.kind.${one}About`)}
              isChosen={one === kind}
              disabled={isSending}
              onChoose={() => change({ kind: one })}
            />
          ))}
        </fieldset>
        <TextField
          data-testid="report-title"
          label={t('reports.form.summary')}
          hint={t('reports.form.summaryHint')}
          value={title}
          onValueChange={(words) => change({ title: words })}
          disabled={isSending}
        />
        <TextField
          data-testid="report-body"
          label={t('reports.form.what')}
          hint={t('reports.form.whatHint')}
          lines={4}
          value={body}
          onValueChange={(words) => change({ body: words })}
          disabled={isSending}
        />
        <PictureRow
          picture={picture}
          onChange={(chosen) => change({ picture: chosen })}
          disabled={isSending}
        />
        <p className={styles.readers}>
          <InfoIcon aria-hidden="true" />
          {t(kind === 'app' ? 'reports.form.readByAll' : 'reports.form.readByBranch')}
        </p>
        <Button
          big
          wide
          icon={<SendIcon />}
          disabled={isBlank}
          busy={isSending}
          data-testid="report-send"
          onClick={submit}
        >
          {t(isSending ? 'action.sending' : 'reports.form.send')}
        </Button>
        {isBlank && <p className={styles.writeFirst}>{t('reports.form.writeFirst')}</p>}
      </div>
    </div>
  );
}
