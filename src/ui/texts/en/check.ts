/**
 * Labels, outcomes and advice for a connection test that goes step by step. The outcomes are
 * lower-case fragments, and `took` has its unit built in: 3 gives "in 3s", so the value must
 * already be in seconds and rounded. The `means.` texts turn outcomes into advice, and the
 * "Through" ones need {proxy}, which would otherwise stay on screen as typed. Keep `means.noRelay`
 * apart from `means.relayUnknown`: the first says talking will not work, the second only that this
 * could not be found out.
 */
export const check = {
  open: 'Test the connection',
  title: 'Can this phone reach the server?',
  noAddress: 'No address typed yet',
  running: 'Trying each step the way the app does.',
  direct: 'This phone goes out directly',
  through: 'This phone goes out through {proxy}',
  'step.code': 'The panel code',
  'step.details': 'The server details',
  'step.signIn': 'The sign-in service',
  'step.relay': 'The voice relay',
  answered: 'answered',
  tookTooLong: 'took too long',
  nothingAnswered: 'nothing answered',
  didNotAnswer: 'did not answer',
  anotherAnswered: 'something else answered',
  noServer: 'led to no server',
  notTried: 'cannot be tried from here',
  took: 'in {seconds}s',
  'means.typeTheAddress': 'Type the address your manager gave you, then check again.',
  'means.noRelay':
    'You can sign in from here, but talking will not work: the voice relay cannot be reached. A VPN that carries only some apps does this. Add Corvane to the apps it carries and try again.',
  'means.relayUnknown':
    'The server answers, so you can sign in from here. The voice relay could not be tried: you will know whether talking works when you join a channel.',
  'means.everything': 'Everything this app needs is reachable from here.',
  'means.everythingThrough': 'Everything this app needs is reachable from here, through {proxy}.',
  'means.another':
    'Something else answered in place of the server. If this network has a sign-in page, open any web page and sign in there first. If not, the server may be closed for maintenance: try again later.',
  'means.nothing':
    'Nothing left this phone. If you use a VPN, open it and make sure Corvane is one of the apps it carries, then turn it off and on again. If you do not use one, check the address.',
  'means.nothingThrough':
    'This phone goes out through {proxy} and the app used it, but nothing answered. Check the address, and that the VPN is on.',
  failed: 'The check could not be finished. Please try again.',
  again: 'Check again',
  close: 'Close',
} as const;
