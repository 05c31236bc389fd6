/*
 * Holds the English wording of an SOS from its countdown to its end, along with the refusals, the
 * delivery reports and the headset prompts. homeTexts takes it in as the area sos, so cancel is
 * found as sos.cancel and 'report.end' as sos.report.end. Two kinds of gaps meet here: the
 * server's name is put in once, while the module loads, whereas a name in plain braces stays in
 * the text to be filled later. So 'report.pending' ends up with {what} as its one placeholder, and
 * that is what the Persian text has to repeat.
 */
import { serverProductName } from '../serverProductName.ts';

/**
 * Texts that look alike are not interchangeable, because they differ in what the caller may count
 * on. notConfirmed says that the server has not answered, unconfirmed that a sent SOS is being
 * reconnected; unconfirmedHint says that nobody hears the caller, unconfirmedOnTheAirHint that
 * others may. Mixing them up could make somebody wait for help that nobody was asked for. The
 * position texts differ in their gaps: yourPlace needs {place} alone, yourRoughPlaceAt needs
 * {time}, {distance} and {place}. The 5 to 60 in countdownHint is plain wording, so it does not
 * follow a limit that changes elsewhere.
 */
export const sos = {
  title: 'Emergency Situation',
  countdownMessage:
    'Your SOS will be sent to all participants after a few seconds. You can speak without pressing the PTT button after activating emergency mode.',
  speakNow: 'Speak Now',
  nothingSent: 'No SOS was sent',
  nothingSentAloud: 'SOS not sent.',
  notSentSignIn: 'Nobody has been told. Press SOS again once you are signed in, or get help another way.',
  cancel: 'Cancel SOS',
  close: 'Close',
  thisManySeconds: '{count} seconds',
  secondsLeft: 'Seconds until your SOS is sent',
  sending: 'Sending your SOS…',
  sendingHint: 'It has not been confirmed yet.',
  goesOutSoon: 'Your SOS goes out in a few seconds.',
  alone: 'Your SOS is on, but nobody else is on this channel.',
  aloneHint:
    'Your SOS is on and your microphone is open. Whoever joins this channel hears you. Until then, get help another way.',
  endsAlone: 'Nobody else is on {channel}. If you leave it, your SOS ends.',
  othersMayHear: 'Your SOS is on. Others may hear you.',
  endsWithTheChannel: 'You are calling for help. If you leave {channel}, nobody there will hear you.',
  liveHint: 'Your SOS is on. Your microphone is open to the channel.',
  oneOfSeveralHint:
    'Your SOS is on. Somebody else needs help too. Your microphone is open, and others may hear you.',
  noMicrophone: 'No voice goes out',
  noVoiceHint: 'Your SOS is on, but your voice does not get through yet. Corvane is still trying.',
  noMicrophoneHint: 'Your SOS is on, but your microphone does not work.',
  notHeard: 'Nobody hears you right now',
  notHeardHint: 'Your SOS is on, but your microphone is closed.',
  givingWayHint: 'Your SOS is on. Somebody else needs help too: your microphone opens again after theirs.',
  unconfirmed: 'Reconnecting your SOS…',
  unconfirmedHint: 'Your SOS was sent, but nobody hears you right now. The app keeps trying.',
  unconfirmedOnTheAirHint: 'Your SOS was sent, and others may hear you. The app keeps trying.',
  passwordDue:
    'Nobody hears you until you have chosen a new password. Get help another way, or end this SOS, choose one and send it again.',
  notConfirmed: 'Your SOS is not confirmed yet',
  notConfirmedAloud: 'Your SOS is not confirmed yet. The app keeps trying.',
  confirmedAloud: 'Your SOS is on. Speak now.',
  notConfirmedHint:
    'The server has not answered, so others may not know that you need help. The app keeps trying. Until then, get help another way.',
  goesOutLater:
    'There is no connection. Your SOS goes out by itself as soon as there is one. Until then, get help another way.',
  tooLate:
    'The app was closed or asleep when your SOS should have gone out. If you still need help, send it now.',
  stopped: 'Your SOS has stopped',
  stoppedHint:
    'Nobody on the channel hears you any more. If you still need help, send it again or get help another way.',
  keepTheAppOpen: 'This device is full. Keep the app open.',
  leavesItsAlert: 'Others may still see your SOS until you are back on that channel, even if you close this.',
  noWayToAChannel:
    'No channel is open to you now, so your SOS cannot be sent again. If you still need help, get it another way.',
  askInTheBranch: 'Ask in the branch chat',
  stoppedSignIn: 'Nobody hears you any more. Get help another way, or send it again once you are signed in.',
  joinFirst: 'From here, an SOS would reach nobody. Join a channel and press SOS there.',
  speakInstead:
    'This channel does not take SOS calls. Hold the talk button and say that you need help, or get help another way.',
  yourPlace: 'Your position: {place}',
  yourRoughPlace: 'Your position, to about {distance}: {place}',
  yourPlaceAt: 'Your position at {time}: {place}',
  yourRoughPlaceAt: 'Your position at {time}, to about {distance}: {place}',
  sayWhereYouAre: 'Say where you are: others may not see it.',
  theirPlace: 'Position of {name}: {place}',
  goneInABreak:
    '{name} called for help before your connection broke. Check that they are safe. The channel no longer shows that SOS.',
  noneShown: 'The channel shows no SOS any more.',
  theirsIsOver: '{name} called for help. That SOS is over.',
  end: 'End SOS',
  countdownTitle: 'Seconds before the alarm goes out',
  countdownHint: 'Anything from 5 to 60.',
  whatItIsTitle: 'What the countdown is for',
  whatItIs:
    'Holding the SOS button opens a screen that counts down and then sends the alarm to your manager with where you are. The count is the time you have to stop it, which is what makes a pocket press harmless. A longer count is safer against a mistake; a shorter one reaches somebody faster when it is real.',
  stillWorksTitle: 'It goes out either way',
  stillWorks:
    'Once it has started, it finishes even if the app is closed or the phone loses signal for a while. Stopping it is the only thing that ends it.',
  keepOpenTitle: 'Keep this tab open',
  keepOpen:
    'Once it has started, it finishes even if the connection is lost for a while, but only as long as this tab stays open, and on a phone only while it is on the screen. A closed tab sends nothing until you open Corvane again.',
  noVoice:
    'SOS on a channel needs voice on channels, which your account does not have. Ask for help in the branch chat instead.',
  notTurnedOn:
    'Your operator has not turned on SOS on channels for your account. Hold the talk button and say that you need help, or get help another way.',
  nobodyThere: 'You are not on a channel, so nobody has been told. Try again, or get help another way.',
  noChannel: 'SOS requires an approved joined channel session.',
  notApproved: `${serverProductName} has not approved SOS for this channel.`,
  notGranted: `${serverProductName} or signaling did not grant SOS priority.`,
  endedWithoutConnection: 'SOS ended locally because the signaling session is unavailable.',
  'report.start': 'SOS event',
  'report.end': 'SOS end',
  'report.pending': `{what} is pending ${serverProductName} acknowledgement.`,
  'report.acknowledged': `{what} was acknowledged by ${serverProductName}.`,
  'report.failed': `{what} could not be submitted to ${serverProductName}.`,
  'report.disabled': `{what} submission is disabled by ${serverProductName} policy.`,
  headsetActivating: 'SOS, for cancel tap again.',
  headsetCancelled: 'SOS cancelled.',
  headsetNoticeTitle: 'SOS',
  headsetNoticeBody: 'Tap the headset once to cancel.',
} as const;
