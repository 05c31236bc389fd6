/*
 * Turns a summary into readable text: the kind of test picks the sentences, and a reason is added
 * when presses were ignored off the channel. The list is built anew on each call, so adding to it
 * changes nothing shared.
 */
import { PressOutcome } from '../../diagnostics/PressOutcome.ts';
import { t } from '../../ui/texts/PttLocalizations.ts';
import { HeadsetTest } from '../runs/HeadsetTest.ts';
import { PressSummary } from '../runs/PressSummary.ts';

/** What came of a test, in a sentence or a few. */
export function runSentence(test: HeadsetTest, summary: PressSummary): string {
  const sentences = sentencesOf(test, summary);
  // An outcome that did not occur has no entry, which counts as 0.
  const wasOffChannel = (summary.outcomes[PressOutcome.ignoredOffChannel] ?? 0) > 0;
  // In an offChannel test, being ignored is the aim and needs no excuse.
  if (wasOffChannel && test.kind !== 'offChannel') sentences.push(t('livedebug.r.offChannelReason'));
  return sentences.join(' ');
}

function sentencesOf(test: HeadsetTest, summary: PressSummary): string[] {
  const { marked: told, arrived, floorRefused, sosRaised: sos, sosCancelled: cancelled } = summary;
  switch (test.kind) {
    // When told is 0 there is no number to compare with, so the first sentence gives the arrivals
    // alone. A refusal is mentioned only if there was one.
    case 'taps': {
      const [started, stopped] = [PressSummary.talksStarted(summary), PressSummary.talksStopped(summary)];
      return [
        told > 0 ? t('livedebug.r.taps', { arrived, told }) : t('livedebug.r.tapsNoCount', { arrived }),
        t('livedebug.r.talk', { started, stopped }),
        ...(floorRefused > 0 ? [t('livedebug.r.refused', { n: floorRefused })] : []),
      ];
    }
    case 'doubleTaps':
      return [t('livedebug.r.double', { sos, told, cancelled })];
    case 'offChannel':
      // Uses the same judgement as the verdict mark, so the sentence and the mark agree.
      return [t(HeadsetTest.judge(test, summary) === 'good' ? 'livedebug.r.offOk' : 'livedebug.r.offBad')];
    case 'free':
      return [t('livedebug.r.free', { arrived })];
  }
}
