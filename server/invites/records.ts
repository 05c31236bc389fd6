export interface InviteRecords {
  invitations: Invitation[];
  /** How long a new one stands. */
  invitationSeconds: number;
}

declare module '../organisation/records.ts' {
  interface Organisation extends InviteRecords {}
}

export interface Invitation {
  id: number;
  channelId: string;
  inviterId: number;
  inviteeId: number;
  /** A pending one has expired once its time is up. */
  status: 'pending' | 'accepted' | 'declined' | 'expired' | 'cancelled';
  declineReason: string;
  endsAt: Date;
}
