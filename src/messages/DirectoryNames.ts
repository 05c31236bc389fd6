import { Counter } from '../Counter.ts';
import type { Participant } from '../channel/records/Participant.ts';
import type { SentName } from '../channel/records/SentName.ts';
import { withoutDirectionControls } from '../ui/texts/withoutDirectionControls.ts';
import { withoutTowersOfMarks } from '../ui/texts/withoutTowersOfMarks.ts';
import { isGuest } from './isGuest.ts';

interface Named {
  readonly id: number;
  /** As it was sent: what is shown for a blank one is no name to remember. */
  readonly name: SentName;
  readonly handle: string;
  readonly role: string;
}

/** In characters. One as long as a book would hold up the page, and one of 200 pushes the talk button off the screen. */
const longestName = /^.{60}/su;
/** Some letters are as empty as a space, and no space to the server. */
const somethingToSee = /[^\p{Z}\p{Cc}\p{Default_Ignorable_Code_Point}\u2800]/u;

/** Nothing in a name turns around, or hides, what is said of its owner. Empty where there is nothing to read. */
function toRead(name: SentName): string {
  const whole = name.valueOf().trim();
  const start = longestName.exec(whole)?.[0] ?? whole;
  if (!somethingToSee.test(start)) return '';
  const readable = withoutTowersOfMarks(withoutDirectionControls(start));
  return start === whole ? readable : `${readable}…`;
}

/** Who is who, for those that hold only an id: everybody whom the directory has named to the account in force. */
export class DirectoryNames {
  static readonly instance = new DirectoryNames();

  /** What is drawn with a name follows it: many are learnt only after the first screen is there. */
  readonly changes = new Counter();

  private readonly names = new Map<number, string>();
  private readonly handles = new Map<number, string>();
  /** With the server's word for it. */
  private readonly guests = new Map<number, string>();
  /** Whose connection to a channel it is, or was: an SOS goes on while its caller has no line. */
  private readonly connections = new Map<string, number>();

  /** A blank name or handle leaves the earlier one. */
  rememberAll(members: readonly Named[]): void {
    let isNews = false;
    for (const member of members) {
      const { id, name, handle, role } = member;
      if (id < 1) continue;
      // Their role is drawn with any name that others hold of them.
      const before = this.nameOr('-', id);
      if (isGuest(member)) this.guests.set(id, role.trim());
      else this.guests.delete(id);
      const shown = toRead(name);
      if (shown) this.names.set(id, shown);
      if (handle.trim()) this.handles.set(id, handle.trim());
      isNews ||= this.nameOr('-', id) !== before;
    }
    if (isNews) this.changes.countUp();
  }

  metOnTheChannel(participants: readonly Participant[]): void {
    for (const { socketId, userId } of participants)
      if (socketId && userId !== null) this.connections.set(socketId, userId);
  }

  whoseConnection(socketId: string): number | null {
    return this.connections.get(socketId) ?? null;
  }

  /** The same for all connections of one person, whatever name they go by. It holds their id, where the service tells it. */
  whoIsOver(socketId: string | null): string {
    return `${this.whoseConnection(socketId ?? '') ?? socketId ?? ''}`;
  }

  nameOf(userId: number | null): string | null {
    const name = this.names.get(userId ?? 0);
    return name ? this.withRole(userId, name) : null;
  }

  isGuest(userId: number | null): boolean {
    return this.guests.has(userId ?? 0);
  }

  /** Guests type their own name, which may be a member's: "Amara Okafor (Guest)". */
  withRole(userId: number | null, name: string): string {
    const role = this.guests.get(userId ?? 0);
    return role && name.trim() && !name.endsWith(` (${role})`) ? `${name.trim()} (${role})` : name;
  }

  handleOf(userId: number): string | null {
    return this.handles.get(userId) ?? null;
  }

  /** `given` is for whoever the directory doesn't name. */
  nameOr(given: SentName, userId: number | null): string {
    return this.nameOf(userId) ?? this.withRole(userId, toRead(given));
  }

  /** Of whoever is on the channel over this connection, or was. */
  nameOver(socketId: string | null, given: SentName): string {
    return this.nameOr(given, this.whoseConnection(socketId ?? ''));
  }

  /** Never empty. */
  label(userId: number | null, fallback: SentName | null): string {
    return this.nameOr(fallback ?? '', userId) || 'Someone';
  }

  /** The same for whoever is on the channel over this connection, or was. */
  labelOver(socketId: string | null, given: SentName | null): string {
    return this.label(this.whoseConnection(socketId ?? ''), given);
  }

  clear(): void {
    this.names.clear();
    this.handles.clear();
    this.guests.clear();
    this.connections.clear();
  }
}
