import { AccountVisit } from '../account/visit/AccountVisit.ts';
import { ActiveCallGuard } from '../calls/ActiveCallGuard.ts';
import { Doing } from '../calls/interruptions/Doing.ts';
import { IncomingCallWatch } from '../calls/notices/IncomingCallWatch.ts';
import { SocketBloc } from '../channel/bloc/SocketBloc.ts';
import { PttFloorControlState } from '../channel/PttFloorControlState.ts';
import { sayWhoCalls } from '../channel/sayOutLoud.ts';
import { OwnSos } from '../channel/sos/OwnSos.ts';
import { SosFromTheHeadset } from '../channel/sos/SosFromTheHeadset.ts';
import { getIt } from '../services.ts';
import { VoiceTrace } from '../voice/VoiceTrace.ts';

/**
 * What a headset's only button does for somebody who doesn't look, by what they are in the middle of. The first line
 * that holds counts. Whether a press to talk opens the microphone is up to the channel, and whoever calls for help
 * already goes on doing so.
 */
// biome-ignore format: it is read by its columns
const whatItDoes = {
  /** It began at this button. */
  ownSosIsCounting:   { tap: 'takesBackTheSos', twoTaps: 'callsForHelp', hold: 'talks' },
  ownSosIsOnItsWay:   { tap: 'endsTheSos',      twoTaps: 'callsForHelp', hold: 'talks' },
  ownSosIsLive:       { tap: 'endsTheSos',      twoTaps: 'callsForHelp', hold: 'talks' },
  talking:            { tap: 'endsTheTalk',     twoTaps: 'callsForHelp', hold: 'talks' },
  /** It ended by itself, and the tap is meant to end it. */
  talkHasJustEnded:   { tap: 'saysItHasEnded',  twoTaps: 'callsForHelp', hold: 'talks' },
  /** However it ended. */
  ownSosHasJustEnded: { tap: 'nothing',         twoTaps: 'callsForHelp', hold: 'talks' },
  /** The tap is meant to answer. */
  ringing:            { tap: 'saysWhoCalls',    twoTaps: 'callsForHelp', hold: 'talks' },
  /** The tap was meant to answer or to hang up. */
  callHasJustEnded:   { tap: 'saysItHasEnded',  twoTaps: 'callsForHelp', hold: 'talks' },
  ownSosHasFailed:    { tap: 'beginsATalk',     twoTaps: 'callsForHelp', hold: 'talks' },
  aColleaguesSos:     { tap: 'beginsATalk',     twoTaps: 'callsForHelp', hold: 'talks' },
  somebodyElseTalks:  { tap: 'beginsATalk',     twoTaps: 'callsForHelp', hold: 'talks' },
  nothing:            { tap: 'beginsATalk',     twoTaps: 'callsForHelp', hold: 'talks' },
} as const;

type Situation = keyof typeof whatItDoes;
type Row = (typeof whatItDoes)[Situation];

const channel = () => getIt.get(SocketBloc);
const ownSos = () => channel().ownSos.value;
const sos = SosFromTheHeadset.instance;

const holds: Record<Situation, () => boolean> = {
  ownSosIsCounting: () => sos.counting,
  ownSosIsOnItsWay: () => OwnSos.isOn(ownSos()) && !OwnSos.isOut(ownSos()),
  ownSosIsLive: () => OwnSos.isOut(ownSos()),
  talking: () => channel().talk.isOn,
  talkHasJustEnded: () => channel().talk.hasJustEndedByItself,
  ownSosHasJustEnded: () => sos.hasJustTakenBack || OwnSos.hasJustEnded(ownSos()),
  ringing: () => Doing.now().includes('ringing'),
  callHasJustEnded() {
    const { hasJustGone, hasJustEnded } = ActiveCallGuard.instance;
    // While a colleague calls for help, nobody is told of the end, and a tap is an answer to them.
    return holds.aColleaguesSos() ? hasJustGone : hasJustEnded;
  },
  ownSosHasFailed: () => OwnSos.hasFailed(ownSos()),
  aColleaguesSos: () => Doing.now().includes('anybodysSos'),
  somebodyElseTalks: () => !PttFloorControlState.isFree(channel().floor.value),
  nothing: () => true,
};

/** Whether a press to talk may open a microphone, its caller knows. */
const deeds: Record<Row[keyof Row], (mayTalk: boolean) => unknown> = {
  async takesBackTheSos() {
    if (await sos.cancelIfCounting()) VoiceTrace.event('sos.headset_cancelled');
  },
  async endsTheSos() {
    if (await sos.endIfInProgress()) VoiceTrace.event('sos.headset_ended');
  },
  callsForHelp() {
    channel().stopRecord('service', { isLetGo: false });
    return sos.raise();
  },
  beginsATalk: (mayTalk) => mayTalk && channel().togglePtt('service'),
  endsTheTalk: () => channel().togglePtt('service'),
  talks: (mayTalk) => mayTalk && channel().startRecord('service', 'headset'),
  saysItHasEnded() {
    ActiveCallGuard.instance.endIsKnown();
    channel().talk.sayItHasEnded();
  },
  saysWhoCalls() {
    const name = IncomingCallWatch.of(AccountVisit.current.value).caller;
    if (name) void sayWhoCalls(name);
  },
  nothing() {},
};

export async function pressTheHeadset(press: keyof Row, mayTalk: boolean): Promise<void> {
  const situations = Object.keys(whatItDoes) as Situation[];
  const why = situations.find((one) => holds[one]()) ?? 'nothing';
  const becomes = whatItDoes[why][press];
  await deeds[becomes](mayTalk);
  // For support, a press that has left no other trace by now was answered all the same.
  if (mayTalk) VoiceTrace.event('bloc.headset_answered', { why, becomes });
}
