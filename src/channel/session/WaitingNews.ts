import { readJson, readList, readObject, readText } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { Participant } from '../records/Participant.ts';
import { longestText, socketIdIn } from '../records/payloadReaders.ts';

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
  /** Who has caused it. Null for what nobody on the channel has. */
  readonly from: string | null;
  /** Without it, nothing that the screen shows would stay untrue. */
  readonly canGo: boolean;
}

/** Nobody causes as many while a page is busy, however slow it is. */
const mostInTurn = 20;
/** In milliseconds. A flood has none that is as long. */
const aPause = 200;
/** Whoever calls for help meanwhile waits until the page is through with them. */
const mostTogether = 50;
/** To deal with these is quick, but a slow phone may draw for a third of a second before it asks for more. */
const aFew = 5;
/** Of one person. The channel's chat keeps no more of their lines either. */
const mostKept = 1000;

/** Causes what the server tells of chats, calls and rights. It is numbered, so none may overtake another or be left out. */
const theAccount = 'the account';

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

/** After these, nothing that was told of it before matters, but for the first coming of a member. */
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
  'ptt-floor-granted': theirs('granted'),
  'ptt-floor-busy': theirs('busy'),
  'ptt-floor-denied': theirs('denied'),
  'ptt-floor-released': theirs('released'),
  'ptt-floor-taken': theirs('taken'),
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
 * to requests and the end of anything that the page knows of are never left out. But where one person causes news without
 * end, over however many connections, theirs wait for everything else, and of their lines only the latest. Hundreds of
 * messages in chats wait for what the channel tells, too.
 */
export class WaitingNews {
  private readonly waiting: Waiting[] = [];
  /** How many wait, by who has caused them. */
  private readonly counts = new Map<string, number>();
  /** Whose connections they are. */
  private readonly people = new Map<string, string>();
  private latestCameAt = Number.NEGATIVE_INFINITY;

  add(told: string): void {
    const text = told.length > longestText ? withoutBooks(told) : told;
    if (text === null) return;
    this.latestCameAt = performance.now();
    const event = readEvent(text);
    const subject = event && subjectOf(event);
    const from = event && this.whoCaused(event);
    if (subject?.isWhole) this.leaveOut(subject);
    const canGo = from !== theAccount && (!subject || this.hasEnded(subject));
    this.waiting.push({ text, subject, from, canGo });
    this.count(from, 1);
    if (this.countOf(from) <= mostKept) return;
    const oldest = this.waiting.findIndex((one) => one.from === from && one.canGo);
    if (oldest >= 0) this.takeOut(oldest);
  }

  /**
   * For a page that draws once after all of them. While more comes, it gets a few at a time, and so hears of a call for help
   * soon. Once a flood is over, what is left of it comes together: else the page would show for half a minute what was.
   * An answer comes last: it is dealt with only a moment later, and what came after it is newer.
   */
  takeTogether(): string[] {
    const isOver = performance.now() - this.latestCameAt > aPause;
    const most = isOver ? mostTogether : aFew;
    const texts: string[] = [];
    while (texts.length < most && !texts.at(-1)?.startsWith('43')) {
      const next = this.take();
      if (next === undefined) break;
      texts.push(next);
    }
    return texts;
  }

  take(): string | undefined {
    const next = this.waiting.findIndex(({ from }) => this.countOf(from) <= mostInTurn);
    return this.takeOut(Math.max(0, next));
  }

  private takeOut(place: number): string | undefined {
    const [taken] = this.waiting.splice(place, 1);
    if (taken) this.count(taken.from, -1);
    return taken?.text;
  }

  /** Some tell the end of a call for help again and again. */
  private hasEnded({ about, isWhole }: Subject): boolean {
    return (
      !isWhole && this.waiting.findLast(({ subject }) => subject?.about === about)?.subject?.isWhole === false
    );
  }

  private whoCaused({ name, payload }: NewsEvent): string | null {
    // These may be the word on this device's own press, and name whoever speaks instead.
    if (['ptt-floor-busy', 'ptt-floor-denied', 'ptt-floor-taken'].includes(name)) return null;
    if (name.startsWith('live:')) return theAccount;
    // Elsewhere a program may have written itself who it is.
    if (name === 'joined-room') readList(readObject(payload)?.existingPeers).forEach(this.meet);
    if (name === 'new-participant-joined') this.meet(payload);
    const id = socketIdIn(payload);
    return this.people.get(id) ?? (id || null);
  }

  private readonly meet = (member: unknown): void => {
    const { socketId, userId } = Participant.fromJson(member) ?? {};
    if (socketId && userId) this.people.set(socketId, `person ${userId}`);
  };

  private countOf(from: string | null): number {
    return from === null ? 0 : (this.counts.get(from) ?? 0);
  }

  private count(from: string | null, change: 1 | -1): void {
    if (from === null) return;
    const left = this.countOf(from) + change;
    if (left > 0) this.counts.set(from, left);
    else this.counts.delete(from);
  }

  /** What was told of it since it began the last time. The end of what had begun before stays. */
  private leaveOut({ about, hasPlace }: Subject): void {
    const isIt = ({ subject }: Waiting) => subject?.about === about;
    const isWhole = (one: Waiting) => isIt(one) && one.subject?.isWhole;
    const last = this.waiting.findLastIndex(isWhole);
    // Their first coming stays too: else the page would hear what they did before it knows who they are.
    if (about.startsWith('member ') && last === this.waiting.findIndex(isWhole)) return;
    // A call for help that is told again may come without its place.
    if (last < 0 || (this.waiting[last]?.subject?.hasPlace && !hasPlace)) return;
    for (const one of this.waiting.slice(last).filter(isIt)) this.takeOut(this.waiting.indexOf(one));
  }
}

/**
 * A program may write one into any field, and the service passes it on. Names and ids are compared: all are cut alike.
 * Null for what nests thousands deep: to write that anew fails, and would end the worker with everybody's connection.
 */
function withoutBooks(text: string): string | null {
  const start = /^4[23]\d*/.exec(text)?.[0] ?? '';
  const told = readJson(text.slice(start.length));
  const cut = (_key: string, value: unknown) => readText(value)?.slice(0, longestText) ?? value;
  try {
    return told === null ? text : start + JSON.stringify(told, cut);
  } catch {
    return null;
  }
}

interface NewsEvent {
  readonly name: string;
  readonly payload: unknown;
}

/** As Socket.IO writes it. Null for answers and pings. */
function readEvent(text: string): NewsEvent | null {
  const name = /^42\["([^"]+)"/.exec(text)?.[1];
  return name === undefined ? null : { name, payload: readList(readJson(text.slice(2)))[1] };
}

function subjectOf({ name, payload }: NewsEvent): Subject | null {
  const about = (wholeNews[name] ?? ends[name])?.(payload);
  const hasPlace = !!readObject(payload)?.location;
  return about ? { about, isWhole: Object.hasOwn(wholeNews, name), hasPlace } : null;
}
