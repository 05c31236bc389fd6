import { readJson, readList, readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { socketIdIn } from '../records/payloadReaders.ts';

interface Subject {
  /** What this is news of. */
  readonly about: string;
  /** Says all that there is to know of it, whatever was told before. */
  readonly isWhole: boolean;
  readonly hasPlace: boolean;
}

interface Waiting {
  readonly text: string;
  readonly subject: Subject | null;
}

type About = (payload: unknown) => string | false;

const theFloor: About = () => 'floor';
const theirs = (what: string): About => {
  return (payload) => socketIdIn(payload) !== '' && `${what} ${socketIdIn(payload)}`;
};

const stream: About = (payload) => {
  const { producer, producerId, producer_id } = readObject(payload) ?? {};
  const id = textForm(producer ?? producerId ?? producer_id).trim();
  return id !== '' && `stream ${id}`;
};

/** After these, nothing that was told of it before matters. */
const wholeNews: Readonly<Record<string, About>> = {
  'user-pushed-ptt-button': theFloor,
  'ptt-whispering': theirs('whisper'),
  'ptt-start-sos': theirs('sos'),
  'new-participant-joined': theirs('member'),
  'ptt-new-producer': stream,
  'producer-closed': stream,
  'ptt-reaction': theirs('reaction'),
  'ptt-hand-status': theirs('hand'),
  'ptt-speaker-status': theirs('microphone'),
  'ptt-whisper-status': theirs('whisper status'),
  'ptt-listen-status': theirs('listening'),
  'ptt-link-quality': theirs('link'),
  'user-location': theirs('place'),
};

/** These are about what the page knows of, or about what has begun since. */
const ends: typeof wholeNews = {
  'user-released-ptt-button': theFloor,
  'ptt-end-whispering': theirs('whisper'),
  'ptt-end-sos': theirs('sos'),
  'peer-disconnected': theirs('member'),
};

/**
 * What has come from the voice service while the page was busy, in its order. A program may send hundreds of events a
 * second, more than a slow phone gets through: of those, only what still holds is kept. What people write, the answers
 * to requests and the end of anything that the page knows of are never left out.
 */
export class WaitingNews {
  private waiting: Waiting[] = [];

  add(text: string): void {
    const subject = subjectOf(text);
    if (subject?.isWhole) this.leaveOut(subject);
    this.waiting.push({ text, subject });
  }

  take(): string | undefined {
    return this.waiting.shift()?.text;
  }

  /** What was told of it since it began the last time. The end of what had begun before stays. */
  private leaveOut({ about, hasPlace }: Subject): void {
    const isIt = ({ subject }: Waiting) => subject?.about === about;
    const last = this.waiting.findLastIndex((one) => isIt(one) && one.subject?.isWhole);
    // A call for help that is told again may come without its place.
    if (last < 0 || (this.waiting[last]?.subject?.hasPlace && !hasPlace)) return;
    this.waiting = this.waiting.filter((one, at) => at < last || !isIt(one));
  }
}

function subjectOf(text: string): Subject | null {
  // An event as Socket.IO writes it.
  const event = /^42\["([^"]+)"/.exec(text)?.[1] ?? '';
  const subject = wholeNews[event] ?? ends[event];
  if (!subject) return null;
  const [, payload] = readList(readJson(text.slice(2)));
  const about = subject(payload);
  const hasPlace = !!readObject(payload)?.location;
  return about ? { about, isWhole: event in wholeNews, hasPlace } : null;
}
