/*
 * Turns a person's state into the colour, symbol and pulse of a pin, with nothing kept between
 * calls.
 */
import { MapPoint } from '../MapPoint.ts';

const colours = {
  sos: '#e5484d',
  groupCall: '#14b8a6',
  call: '#7c6bf0',
  online: '#30a46c',
  offline: '#8a8f98',
  mine: '#3b82f6',
  hidden: '#6b7280',
};

export interface PinLook {
  readonly dot: string;
  readonly symbol: 'sos' | 'call' | 'person';
  readonly isTalking: boolean;
  /** Null for somebody with nothing going on. */
  readonly pulse: { readonly colour: string; readonly rings: 1 | 2 } | null;
}

export function pinLook(person: MapPoint): PinLook {
  const { mine, statusVisible, online, sos, ptt, inCall } = person;
  // A hidden status goes before everything else: even with SOS and talk both on, the pin stays
  // plain and has no pulse.
  if (!statusVisible) {
    return { dot: mine ? colours.mine : colours.hidden, symbol: 'person', isTalking: false, pulse: null };
  }
  const isInAGroup = MapPoint.groupCall(person);
  const doing = sos
    ? 'sos'
    : inCall
      ? isInAGroup
        ? 'groupCall'
        : 'call'
      : ptt || online
        ? 'online'
        : 'offline';
  // One's own dot stays blue in all but an SOS, while the pulse takes the colour of what is going
  // on.
  return {
    dot: mine && !sos ? colours.mine : colours[doing],
    symbol: sos ? 'sos' : inCall ? 'call' : 'person',
    isTalking: ptt,
    pulse: sos || inCall || ptt ? { colour: colours[doing], rings: isInAGroup ? 2 : 1 } : null,
  };
}
