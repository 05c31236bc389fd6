export const sos = {
  title: 'Emergency Situation',
  countdownMessage:
    'Your SOS will be sent to all participants after a few seconds. You can speak without pressing the PTT button after activating emergency mode.',
  speakNow: 'Speak Now',
  end: 'End SOS',
  countdownTitle: 'Seconds before the alarm goes out',
  countdownHint: 'Anything from 5 to 60.',
  whatItIsTitle: 'What the countdown is for',
  whatItIs:
    'Holding the SOS button opens a screen that counts down and then sends the alarm to your manager with where you are. The count is the time you have to stop it, which is what makes a pocket press harmless. A longer count is safer against a mistake; a shorter one reaches somebody faster when it is real.',
  stillWorksTitle: 'It goes out either way',
  stillWorks:
    'Once it has started, it finishes even if the app is closed or the phone loses signal for a while. Stopping it is the only thing that ends it.',
  headsetActivating: 'SOS, for cancel tap again.',
  headsetCancelled: 'SOS cancelled.',
  headsetNoticeTitle: 'SOS',
  headsetNoticeBody: 'Tap the headset once to cancel.',
} as const;
