/*
 * Boils a stream of debug events down to what they say about talk. Events go into see, which
 * matches on category and name and lets the rest pass. The flag holds the latest word, while
 * counts and delays pile up on the instance, and pressToTalk can be read at any time for a median
 * of the delays so far.
 */
import type { LiveDebugEvent } from '../../diagnostics/LiveDebugEvent.ts';
import { PressOutcome } from '../../diagnostics/PressOutcome.ts';
import { readWhole } from '../../network/readWhole.ts';
import { median } from '../median.ts';
import type { QuickTestResult } from './records/QuickTestResult.ts';

type PressToTalk = Pick<QuickTestResult, 'pressToTalkMs' | 'pressToTalkFrom'>;

/** What a test has seen of talk: whether it may be on, how often it came and went, and how fast. */
export class TalkSeen {
  mayBeOn = false;
  started = 0;
  stopped = 0;
  private readonly untilTheMicrophone: number[] = [];
  private readonly untilTheTalk: number[] = [];

  see({ cat, name, data }: LiveDebugEvent): void {
    switch (`${cat}/${name}`) {
      case 'ptt/bloc.toggle_received':
        this.mayBeOn = data.becomes === 'start';
        break;
      case 'sos/sos.headset_raised':
        this.mayBeOn = false;
        break;
      case 'headset/press_timing':
        add(this.untilTheMicrophone, data.audio_from_press_ms);
        break;
      case 'headset/press_outcome':
        // A stop is counted here and then leaves at the next check, because only a start goes on
        // to the count and the delay below.
        if (data.outcome === PressOutcome.talkStopped) this.stopped += 1;
        if (data.outcome !== PressOutcome.talkStarted) break;
        this.started += 1;
        add(this.untilTheTalk, data.from_press_ms);
        break;
    }
  }

  /** The microphone's start says more than the app's word for it. */
  get pressToTalk(): PressToTalk {
    // One microphone time of 180 ms beside outcome delays of 90 and 110 gives 180 from
    // press_timing. The outcome delays are used only when there is no microphone median.
    const microphone = median(this.untilTheMicrophone);
    if (microphone !== null) return { pressToTalkMs: microphone, pressToTalkFrom: 'press_timing' };
    const talk = median(this.untilTheTalk);
    return { pressToTalkMs: talk, pressToTalkFrom: talk === null ? null : 'press_outcome' };
  }
}

function add(times: number[], value: unknown): void {
  // The value comes untyped from an event, so one that reads as null is dropped and cannot shift
  // the median.
  const ms = readWhole(value);
  if (ms !== null) times.push(ms);
}
