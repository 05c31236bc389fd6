/*
 * Words a quick test result and a log header as plain text, a fact a line. The helpers give either
 * words or an empty, null or false value, and joined drops the latter, so a line without data goes
 * together with its title. Verdict, counts and failed steps come from QuickTestResult. A failed
 * step passes through stepLine, tryWords and outcomeWords, which add the key and the audio state
 * where they were recorded.
 */
import { readList, readObject } from '../../host/readers.ts';
import { type JsonObject, textForm } from '../../network/contractReaders.ts';
import { readWhole } from '../../network/readWhole.ts';
import type { Gesture } from './records/Gesture.ts';
import type { GestureStep } from './records/GestureStep.ts';
import type { HeadsetGestureMap } from './records/HeadsetGestureMap.ts';
import type { QuickStep, QuickStepKind } from './records/QuickStep.ts';
import { QuickTestResult, type QuickVerdict } from './records/QuickTestResult.ts';
import type { QuickTry } from './records/QuickTry.ts';

const gestureWords: Record<Gesture, string> = {
  one: 'one tap',
  two: 'two quick taps',
  hold: 'a 2 second hold',
};

/**
 * Each text brings its own leading space, as stepLine puts it straight after the gesture's words.
 */
const purposes: Record<QuickStepKind, string> = { tap: '', double_tap: ' for SOS', cancel: ' to cancel' };

const verdictWords: Record<QuickVerdict, string> = {
  good: 'everything worked',
  no_talk_gesture: 'nothing that reached this app starts talk',
  no_sos_gesture: 'talk works, nothing that reached this app raises SOS',
  some_lost: 'some steps did not work',
};

const note =
  'Note: "nothing reached this app" does not mean the headset sent nothing. Android does not pass every headset command to an app.';

/** What a person pastes into a message to support. Always in English, for those who read it. */
export const HeadsetReport = {
  /** The header is the log's own. What it lacks is left out. */
  text(result: QuickTestResult, header: JsonObject): string {
    const { gestureMap, end, practiceWouldSend } = result;
    const app = part(header, 'app');
    const audio = part(app, 'audio_settings');
    const failed = QuickTestResult.notWorked(result);
    const verdict = verdictWords[QuickTestResult.verdict(result)];
    // The order here is the order of the lines. The headset's name in the header counts only where
    // the gesture map, or its name, is null.
    return joined('\n', [
      'Corvane headset report',
      after('App: ', appWords(app)),
      after('Phone: ', phoneWords(part(header, 'device'), part(header, 'os'))),
      after('Headset: ', gestureMap?.headset ?? textForm(audio.bluetooth_headset)),
      after('Heard over: ', linkWords(audio)),
      after('Headset microphone setting: ', either(audio.headset_mic_for_bluetooth, 'on', 'off')),
      after('Live session: ', result.session),
      gestureMap && `Reached this app: ${gestureMap.tried.map(receivedWords).join('; ')}`,
      gestureMap && talkLine(gestureMap),
      `Result: ${verdict}${inBrackets(end !== 'finished' && `stopped: ${end}`)}`,
      countsLine(result),
      failed.length > 0 && 'Steps that did not work:',
      ...failed.map(stepLine),
      result.sosPractice && 'SOS was practice only: nothing was sent.',
      isAnythingMissing(result) && note,
      practiceWouldSend > 0 && `Practice SOS that would have been sent: ${practiceWouldSend}`,
    ]);
  },
};

/**
 * Empty, null and false all mean that there is nothing to say, which lets a caller write a
 * condition && its words.
 */
type Words = string | null | false;

/**
 * A missing or unreadable group becomes an empty object, so reading a key of it gives undefined
 * and does not throw.
 */
const part = (json: JsonObject, key: string): JsonObject => readObject(json[key]) ?? {};

/**
 * Where nothing is left this gives an empty text, which an outer call drops in turn. That is how
 * the whole phone line goes when neither device nor system is known.
 */
const joined = (separator: string, parts: readonly Words[]) => parts.filter(Boolean).join(separator);
const after = (title: string, words: Words) => words && title + words;
const inBrackets = (words: Words) => (words ? ` (${words})` : '');
const either = (value: unknown, yes: string, no: string) => typeof value === 'boolean' && (value ? yes : no);

function appWords({ version_name, version_code, installer }: JsonObject): string {
  const version = textForm(version_name);
  // Without a version the whole line goes, even if the installer is known.
  if (!version) return '';
  const from = installer === 'com.android.vending' ? 'Google Play' : textForm(installer);
  return `${version} (${textForm(version_code) || '?'})${from && from !== 'unknown' ? `, from ${from}` : ''}`;
}

function phoneWords(device: JsonObject, os: JsonObject): string {
  const release = textForm(os.android_release);
  const skin = textForm(os.skin);
  // The SDK number depends on the release and the skin's version on the skin's name, so neither
  // stands alone. A release 14 without its number reads 'Android 14 (SDK ?)'.
  return joined(', ', [
    joined(' ', [textForm(device.manufacturer), textForm(device.model)]),
    release && `Android ${release} (SDK ${textForm(os.sdk) || '?'})`,
    skin && joined(' ', [skin, textForm(os.skin_version)]),
    after('build ', textForm(os.build_display)),
  ]);
}

function linkWords(audio: JsonObject): Words {
  // Only a real boolean picks a link. With anything else the line goes, and the reason with it.
  const link = either(audio.listens_over_media, 'media link', 'voice link');
  return link && link + inBrackets(textForm(part(audio, 'last_decision').reason));
}

function receivedWords({ gesture, runs, asked }: GestureStep): string {
  // The keys of one run are joined by +, and the set keeps each different run once, in the order
  // first seen. Runs A, A+A and A out of 3 read 'A or A+A (3 of 3)'.
  const keys = new Set(runs.map((run) => run.map(({ key }) => key).join('+')));
  const received = runs.length > 0 ? `${[...keys].join(' or ')} (${runs.length} of ${asked})` : 'nothing';
  return `${gestureWords[gesture]}: ${received}`;
}

function talkLine({ talk, sos }: HeadsetGestureMap): string {
  // Without a talk gesture the line ends here, and SOS is not mentioned.
  if (!talk) return 'Talk with: nothing that reached this app starts talk';
  return `Talk with: ${gestureWords[talk]}. SOS with: ${sos ? gestureWords[sos] : 'nothing that reached this app'}.`;
}

function countsLine(result: QuickTestResult): Words {
  const { singleOf, doubleOf, cancelOf, pressToTalkMs } = result;
  const { singleOk, doubleOk, cancelOk, notReceived } = QuickTestResult.counts(result);
  // Where no step was asked for, the time of press to talk is left out as well.
  if (singleOf + doubleOf + cancelOf === 0) return false;
  return joined(', ', [
    `Single ${singleOk} of ${singleOf}`,
    doubleOf > 0 && `double ${doubleOk} of ${doubleOf}`,
    cancelOf > 0 && `cancel ${cancelOk} of ${cancelOf}`,
    `not received ${notReceived}`,
    `press to talk ${pressToTalkMs === null ? 'not measured' : `${pressToTalkMs} ms`}`,
  ]);
}

function stepLine({ step, gesture, kind, first, got, retry }: QuickStep): string {
  // A second try without an outcome is worded as nothing received.
  const again = retry && `, again: ${tryWords(retry, retry.got ?? 'nothing')}`;
  // The ?? keeps the word null out of the line where there was no second try.
  return ` Step ${step}, ${gestureWords[gesture]}${purposes[kind]}: ${tryWords(first, got)}${again ?? ''}`;
}

/**
 * The outcome comes separately, since the first try's stands on the step itself and the second's
 * on the retry.
 */
function tryWords(one: QuickTry | null, got: string): string {
  return outcomeWords(got, one?.firstKey ?? null) + inBrackets(one?.audio ? audioWords(one.audio) : null);
}

function outcomeWords(got: string, key: string | null): string {
  if (got === 'nothing') return 'nothing reached this app';
  if (got === 'heard_only' || got === 'not_acted') {
    return `reached this app as ${key ?? '?'}, nothing happened`;
  }
  // Any other outcome is printed as its raw code, such as 'did talk_started (HEADSETHOOK)'. The
  // brackets go where no key is known.
  return `did ${got}${inBrackets(key)}`;
}

function audioWords(audio: JsonObject): string {
  // An unreadable number counts as 0, and a single device is not mentioned either.
  const devices = readWhole(audio.bt_devices) ?? 0;
  return joined(', ', [
    after('mode ', textForm(audio.audio_mode)),
    after('voice link ', either(audio.sco_on, 'open', 'closed')),
    after('media link ', either(audio.a2dp_listed, 'listed', 'not listed')),
    audio.comm_device !== 'none' && after('pinned ', textForm(audio.comm_device)),
    devices > 1 && `${devices} Bluetooth devices`,
    audio.ble_listed === true && 'LE Audio listed',
    after('playing ', readList(audio.players).map(textForm).join('+')),
  ]);
}

/** Then support must know that the headset may be in order all the same. */
function isAnythingMissing({ gestureMap, stepRows }: QuickTestResult): boolean {
  // A first try that got nothing is enough, even where the second one worked.
  return (
    !!gestureMap?.tried.some(({ presses }) => presses.length === 0) ||
    stepRows.some(({ got, retry }) => got === 'nothing' || retry?.got === 'nothing')
  );
}
