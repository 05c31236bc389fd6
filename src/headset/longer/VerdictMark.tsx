/*
 * Maps each verdict to an icon, a colour and words, so that the mark and the text beside it can't
 * disagree.
 */
import NoneIcon from '~icons/material-symbols/cancel-rounded';
import GoodIcon from '~icons/material-symbols/check-circle-rounded';
import NothingIcon from '~icons/material-symbols/radio-button-unchecked';
import LostIcon from '~icons/material-symbols/warning-rounded';
import { t } from '../../ui/texts/PttLocalizations.ts';
import type { TestVerdict } from '../runs/PressSummary.ts';
import tones from '../tones.module.css';

/**
 * The const assertion keeps the text keys as literals. A new verdict needs an entry here, or the
 * lookups below fail the type check.
 */
const looks = {
  good: { Icon: GoodIcon, tone: tones.good, words: 'livedebug.chipGood' },
  someLost: { Icon: LostIcon, tone: tones.warning, words: 'livedebug.chipSomeLost' },
  noneArrived: { Icon: NoneIcon, tone: tones.error, words: 'livedebug.chipNoneArrived' },
  nothing: { Icon: NothingIcon, tone: tones.muted, words: 'livedebug.chipNothing' },
} as const;

export const verdictWords = (verdict: TestVerdict): string => t(looks[verdict].words);

/** How a test went, as a sign. */
export function VerdictMark({ verdict, size = 22 }: { verdict: TestVerdict; size?: number }) {
  // The words become the label of the icon, so the verdict does not depend on colour alone. The
  // icon must not shrink in a flex row, hence the flex style.
  const { Icon, tone } = looks[verdict];
  return (
    <Icon
      role="img"
      aria-label={verdictWords(verdict)}
      className={tone}
      width={size}
      height={size}
      style={{ flex: 'none' }}
    />
  );
}
