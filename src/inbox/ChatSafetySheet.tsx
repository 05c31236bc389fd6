/*
 * Shows a form in which somebody is reported, blocked or both, and hands the answers to
 * reportOrBlock. The form keeps the action, the reason and the note in its own state, and cannot
 * go on until an action is chosen. While the request runs, the choices, the note and Cancel are
 * disabled. A success closes the sheet; otherwise the form opens up again with everything still
 * filled in.
 */
import { useState } from 'react';
import { Button } from '../ui/controls/Button.tsx';
import { ChoiceCard, ChoiceChip } from '../ui/controls/Choice.tsx';
import { TextField } from '../ui/controls/TextField.tsx';
import { ModalTitle } from '../ui/layout/ModalTitle.tsx';
import { showSheetOrDialog } from '../ui/layout/modals.ts';
import { t } from '../ui/texts/PttLocalizations.ts';
import styles from './ChatSafetySheet.module.css';
import { type ChatSafetyAction, type PersonInQuestion, reportOrBlock } from './reportOrBlock.ts';

/**
 * Each row holds the value that is handed on, its label and its explanation. Being constant, the
 * first keeps its literal type, so setAction accepts it.
 */
const actions = [
  ['report', 'Report', 'Tell a manager about this person. They will not be told who reported them.'],
  ['blockAndReport', 'Block and report', 'Stop messages and calls from this person, and tell a manager why.'],
  ['block', 'Block', 'Stop messages and calls from this person. No one is told.'],
] as const;

/**
 * The keys are what is handed on, the texts what is shown, in the order written here.
 */
const reasons = Object.entries({
  harassment: 'Harassment',
  abusive_language: 'Abusive language',
  threat: 'Threats',
  spam: 'Spam',
  inappropriate_content: 'Inappropriate content',
  impersonation: 'Pretending to be someone else',
  other: 'Something else',
});

/** Where somebody reports a colleague to a manager, blocks them, or both. */
export function showChatSafetySheet(person: PersonInQuestion): Promise<void> {
  return showSheetOrDialog((close) => <ChatSafetySheet person={person} close={close} />, {
    isScrollControlled: true,
    corner: 20,
  });
}

/**
 * For a person who cannot be blocked, the form says why and leaves only the plain report to
 * choose.
 */
function ChatSafetySheet({ person, close }: { person: PersonInQuestion; close: () => void }) {
  // Nothing is chosen at first, so pressing Continue alone can't block or report anybody.
  const [action, setAction] = useState<ChatSafetyAction | null>(null);
  // Has to be one of the keys in reasons. The state is a plain string, so the compiler would not
  // notice a renamed key: no chip would look chosen, and the old word would still be handed on.
  const [reason, setReason] = useState('harassment');
  const [note, setNote] = useState('');
  const [isWorking, setIsWorking] = useState(false);

  async function confirm() {
    // The button is disabled without an action. This check also rules out null for the call below.
    if (!action) return;
    setIsWorking(true);
    // The reason and the note go along with a plain block too, although their fields are hidden
    // then: they hold harassment and an empty note, or whatever was entered before the switch.
    if (await reportOrBlock(person, { action, reason, note })) close();
    else setIsWorking(false);
  }

  // The reason and the note are drawn only for the two actions that report. Their values live in
  // this component, not in the fields, so they are still there when somebody switches to block and
  // back.
  return (
    <div className={styles.sheet}>
      <ModalTitle className={styles.name}>{person.displayName}</ModalTitle>
      {!person.canBlock && (
        <p className={styles.refusal}>{t(`profile.cannotBlock.${person.blockRefusedBecause}`)}</p>
      )}
      {actions
        .filter(([one]) => person.canBlock || one === 'report')
        .map(([one, label, about]) => (
          <ChoiceCard
            key={one}
            group="safety-action"
            {...{ label, about }}
            isChosen={one === action}
            disabled={isWorking}
            onChoose={() => setAction(one)}
          />
        ))}
      {action && action !== 'block' && (
        <>
          <hr />
          <fieldset className={styles.reasons}>
            <legend>Why are you reporting them?</legend>
            {reasons.map(([wire, label]) => (
              <ChoiceChip
                key={wire}
                group="safety-reason"
                label={label}
                isChosen={wire === reason}
                disabled={isWorking}
                onChoose={() => setReason(wire)}
              />
            ))}
          </fieldset>
          <TextField
            label="Anything you want to add (optional)"
            lines={3}
            maxLength={600}
            value={note}
            onValueChange={setNote}
            disabled={isWorking}
          />
        </>
      )}
      <div className={styles.answers}>
        <Button kind="outlined" disabled={isWorking} onClick={() => close()}>
          Cancel
        </Button>
        <Button disabled={!action} busy={isWorking} onClick={confirm}>
          {isWorking ? 'Working…' : 'Continue'}
        </Button>
      </div>
    </div>
  );
}
