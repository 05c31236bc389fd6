/** One way to be called, or to hear that somebody else is. */
export interface CallRingtoneChoice {
  /** What the settings keep. */
  readonly id: string;
  /**
   * The gallery keeps the order of the lists below and never sorts by this.
   */
  readonly label: string;
  readonly description: string;
  /**
   * The path as loadRecording takes it, which puts "/src/ui/" in front to find the address.
   */
  readonly asset: string;
}

/**
 * The id and the name of the recording are given apart because they may differ: "soft" plays
 * "sounds/ringtones/soft_chime.wav".
 */
const choice = (id: string, label: string, description: string, recording: string): CallRingtoneChoice => ({
  id,
  label,
  description,
  asset: `sounds/ringtones/${recording}.wav`,
});

/**
 * Has a name of its own because it is used twice: as an entry of the list and as what
 * callRingtoneChoice falls back to.
 */
const twoNotes = choice('two_note', 'Two notes', 'High then low: somebody calling, not an alarm', 'two_note');

/**
 * Like twoNotes, both an entry and a fallback, here for callRingbackChoice. It also comes first,
 * so the gallery shows it as selected.
 */
const classicRingback = choice(
  'ringback_classic',
  'Classic ringback',
  'One long beep, then a gap. What a telephone has always done',
  'ringback_classic',
);

/**
 * The ids must differ within the list, since the lookup takes the first that matches. Each also
 * goes to the phone's ringer as "corvane_ring_" and the id, so a renamed one no longer matches
 * what is stored there or in the settings.
 */
export const callRingtoneChoices: readonly CallRingtoneChoice[] = [
  choice('soft', 'Soft chime', 'Calm and rising, for quiet rooms', 'soft_chime'),
  choice('bright_bell', 'Bright bell', 'Two bells, like a doorbell answering itself', 'bright_bell'),
  choice('warm_chord', 'Warm chord', 'A full chord, held. Unmistakable and not shrill', 'warm_chord'),
  twoNotes,
  choice('rising_call', 'Rising call', 'Four steps up, repeating. Asks without startling', 'rising_call'),
  choice('marimba', 'Marimba', 'Short wooden notes, easy to live with all day', 'marimba'),
  choice('night_soft', 'Night soft', 'Quiet and slow, for a bedside table', 'night_soft'),
  choice('urgent', 'Urgent alert', 'For calls that must not be missed', 'urgent_alert'),
];

/**
 * Looked up apart from the ringtones: "marimba" is no ringback and gives the classic one.
 */
export const callRingbackChoices: readonly CallRingtoneChoice[] = [
  classicRingback,
  choice('classic', 'Classic ring', 'The familiar telephone cadence, played back to you', 'classic_ring'),
  choice(
    'ringback_double',
    'Double beep',
    'Two short beeps and a longer gap, as many networks send',
    'ringback_double',
  ),
  choice('ringback_soft', 'Soft beep', 'Gentler, for holding the phone to your ear', 'ringback_soft'),
  choice('radio', 'Radio beep', 'Short and dry, cuts through a noisy site', 'radio_beep'),
  choice('pulse', 'Low pulse', 'Low and slow, barely there', 'low_pulse'),
];

/** What the settings keep may be of another version, or nothing yet. */
export const callRingtoneChoice = (stored?: string | null): CallRingtoneChoice =>
  callRingtoneChoices.find(({ id }) => id === stored?.trim()) ?? twoNotes;

/**
 * Spaces around the id don't matter: " pulse " finds "pulse". Null, undefined, blank and unknown
 * ids all give classicRingback.
 */
export const callRingbackChoice = (stored?: string | null): CallRingtoneChoice =>
  callRingbackChoices.find(({ id }) => id === stored?.trim()) ?? classicRingback;
