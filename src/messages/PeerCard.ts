/** What a colleague shows of themselves to others. */
export interface PeerCard {
  readonly userId: number;
  readonly displayName: string;
  readonly handle: string;
  readonly hasAvatar: boolean;
  readonly role: string;
  readonly rank: number;
  readonly team: string;
  readonly teamRank: number;
  readonly canBlock: boolean;
  readonly blockRefusedBecause: 'team' | 'person' | 'neither';
  /** An operator keeps this colleague from what `restrictedFrom` names. */
  readonly restricted: boolean;
  readonly restrictedLabel: string;
  readonly restrictedUntil: Date | null;
  readonly restrictedFrom: readonly string[];
  readonly online: boolean;
  readonly lastSeen: string | null;
  readonly blocked: boolean;
  readonly bio: string;
}
