/*
 * Offers short pronunciation samples, one row per language, each with a play button, its text and
 * any problem. The block starts with the built-in samples and replaces them once it knows which
 * are offered here. Playing goes through one sample player that lives as long as the block and is
 * stopped when it goes away. The language is the key for the rows, the busy mark and the outcomes,
 * so it must occur once in the list.
 */
import { useEffect, useState } from 'react';
import PlayIcon from '~icons/material-symbols/play-arrow-rounded';
import {
  builtInSamples,
  type PronunciationSample,
  readsRightToLeft,
} from '../../speech/engine/samples/PronunciationSample.ts';
import {
  type PronunciationSampleOutcome,
  PronunciationSamples,
} from '../../speech/engine/samples/PronunciationSamples.ts';
import type { TtsService } from '../../speech/TtsService.ts';
import { prefs } from '../../storage/SharedPrefsStorageService.ts';
import { Button } from '../../ui/controls/Button.tsx';
import { CardNote, CardProblem, SettingsCard } from '../../ui/settingsKit/SettingsCard.tsx';
import { t } from '../../ui/texts/PttLocalizations.ts';
import styles from './readAloud.module.css';

const labels = {
  fa: 'tts.samplePersian',
  en: 'tts.sampleEnglish',
  mixed: 'tts.sampleMixed',
  zh: 'tts.sampleChinese',
} as const;

/**
 * Null marks an outcome that needs no message: a sample that was played, or one that was stopped.
 * A new outcome needs an entry here, as both the block and its rows look it up.
 */
const problems = {
  played: null,
  stopped: null,
  couldNotDownload: 'tts.sampleCouldNotDownload',
  wouldNotPlay: 'tts.sampleWouldNotPlay',
  notOnThisServer: 'tts.sampleNotOnThisServer',
  serverMakesNone: 'tts.sampleServerMakesNone',
  noVoiceOnThisPhone: 'tts.sampleNoPhoneVoice',
  phoneSpeechOff: 'tts.sampleTurnOnSpeech',
} as const;

export function PronunciationSamplesBlock({ tts }: { tts: TtsService }) {
  // Made once through the initializer. A new player at each render would leave the cleanup and the
  // play button working on different ones.
  const [samples] = useState(() => new PronunciationSamples(prefs(), tts));
  const [shown, setShown] = useState(builtInSamples);
  const [playing, setPlaying] = useState<string | null>(null);
  const [outcomes, setOutcomes] = useState<Record<string, PronunciationSampleOutcome | null>>({});
  useEffect(() => {
    void samples.offered().then(setShown);
    return () => samples.stop();
  }, [samples]);

  const play = async (sample: PronunciationSample) => {
    const { language } = sample;
    setPlaying(language);
    // Takes away the problem of the last attempt, so an old message does not stand beside a sample
    // that is now playing.
    setOutcomes((all) => ({ ...all, [language]: null }));
    const outcome = await samples.play(sample);
    // Clears the busy mark only if it is still this sample's. If 'fa' is playing and 'en' is
    // started, the end of 'fa' finds 'en' here and leaves it busy.
    setPlaying((now) => (now === language ? null : now));
    // Merges into the latest outcomes rather than those of the render that started the sample, so
    // a result for another language that came in meanwhile is kept.
    if (problems[outcome]) setOutcomes((all) => ({ ...all, [language]: outcome }));
  };
  return (
    <SettingsCard title={t('tts.samplesTitle')}>
      <CardNote>{t('tts.samplesHint')}</CardNote>
      {shown.map((sample) => (
        <SampleRow
          key={sample.language}
          sample={sample}
          busy={playing === sample.language}
          outcome={outcomes[sample.language] ?? (sample.offeredHere ? null : 'notOnThisServer')}
          onPlay={() => play(sample)}
        />
      ))}
    </SettingsCard>
  );
}

interface SampleRowProps {
  sample: PronunciationSample;
  busy: boolean;
  outcome: PronunciationSampleOutcome | null;
  onPlay: () => void;
}

function SampleRow({ sample, busy, outcome, onPlay }: SampleRowProps) {
  // Null both when there is no outcome and when the outcome has no message, so nothing is drawn in
  // either case.
  const problem = outcome && problems[outcome];
  return (
    <div className={styles.sample} data-testid={`pronunciation-sample-${sample.language}`}>
      <Button
        kind="outlined"
        wide
        icon={<PlayIcon />}
        busy={busy}
        disabled={!sample.offeredHere}
        onClick={onPlay}
      >
        {t(labels[sample.language])}
      </Button>
      <p dir={readsRightToLeft(sample) ? 'rtl' : 'ltr'}>{sample.text}</p>
      {problem && <CardProblem>{t(problem)}</CardProblem>}
    </div>
  );
}
