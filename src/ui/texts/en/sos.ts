import { serverProductName } from '../serverProductName.ts';

export const sos = {
  title: 'Emergency Situation',
  countdownMessage:
    'Your SOS will be sent to all participants after a few seconds. You can speak without pressing the PTT button after activating emergency mode.',
  speakNow: 'Speak Now',
  nothingSent: 'No SOS was sent',
  joinFirst: 'An SOS goes to the people on your channel. Join one, or get help another way.',
  end: 'End SOS',
  countdownTitle: 'Seconds before the alarm goes out',
  countdownHint: 'Anything from 5 to 60.',
  whatItIsTitle: 'What the countdown is for',
  whatItIs:
    'Holding the SOS button opens a screen that counts down and then sends the alarm to your manager with where you are. The count is the time you have to stop it, which is what makes a pocket press harmless. A longer count is safer against a mistake; a shorter one reaches somebody faster when it is real.',
  stillWorksTitle: 'It goes out either way',
  stillWorks:
    'Once it has started, it finishes even if the app is closed or the phone loses signal for a while. Stopping it is the only thing that ends it.',
  noVoice:
    'SOS on a channel needs voice on channels, which your account does not have. Get help another way.',
  noChannel: 'SOS requires an approved joined channel session.',
  notApproved: `${serverProductName} has not approved SOS for this channel.`,
  noConnection: `SOS requires a live ${serverProductName} admitted signaling session.`,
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
