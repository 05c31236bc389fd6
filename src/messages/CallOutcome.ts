/** How a call ended, as this person sees it: they `rejected` it, or the other side `declined`. */
export type CallOutcome =
  'completed' | 'declined' | 'rejected' | 'noAnswer' | 'missed' | 'cancelled' | 'failed';

export function parseCallOutcome(word: string, outgoing: boolean): CallOutcome {
  switch (word) {
    case 'answered':
    case 'completed':
      return 'completed';
    // A call that was turned down comes under either word.
    case 'declined':
    case 'rejected':
      return outgoing ? 'declined' : 'rejected';
    case 'missed':
      return outgoing ? 'noAnswer' : 'missed';
    case 'no_answer':
      return 'noAnswer';
    case 'cancelled':
      return 'cancelled';
    default:
      return 'failed';
  }
}

const labels = {
  declined: 'Declined',
  rejected: 'You declined',
  noAnswer: 'No answer',
  missed: 'Missed',
  cancelled: 'Cancelled',
  failed: 'Failed',
};

export function callOutcomeLabel(outcome: CallOutcome, outgoing: boolean): string {
  if (outcome === 'completed') return outgoing ? 'Outgoing' : 'Incoming';
  return labels[outcome];
}

/** "45s", "3 min 7s", "1h 5m"; nothing for a call that never began. */
export function callDurationLabel(seconds: number): string {
  if (seconds < 1) return '';
  if (seconds < 60) return `${seconds}s`;
  const minutes = Math.trunc(seconds / 60);
  if (minutes < 60) return seconds % 60 ? `${minutes} min ${seconds % 60}s` : `${minutes} min`;
  const hours = Math.trunc(minutes / 60);
  return minutes % 60 ? `${hours}h ${minutes % 60}m` : `${hours}h`;
}
