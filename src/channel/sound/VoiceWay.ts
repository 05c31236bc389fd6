/**
 * How far a voice gets. The service may have let this person in and given them the floor, whatever this says.
 *
 * - `closed`: there are no transports.
 * - `opening`: this person's voice doesn't go out yet, as for a moment at each join.
 * - `open`: it goes out whenever it is let through.
 * - `noMicrophone`: it can't be opened, until it is open again.
 * - `refused`: the service keeps refusing it. The others are still heard.
 * - `blocked`: the transports don't connect. Nobody is heard, either way.
 */
export type VoiceWay = 'closed' | 'opening' | 'open' | 'noMicrophone' | 'refused' | 'blocked';
