/*
 * Recognises the server's English sentences and says the same in the app's words. The alert's kind
 * picks which sentences are tried; patterns and exact comparisons then pull out names, places and
 * versions for the builders in `phrasings.ts`. A null tells `ServerWords.retell` to keep title and
 * body as written, while a sentence known in part keeps its unknown part.
 */
import {
  type AlertWords,
  callForHelp,
  invitation,
  notice,
  readyToInstall,
  restrictionIsOver,
  whatWasSent,
  whereSaid,
} from './phrasings.ts';

const platforms = new Map([
  ['Android', 'android'],
  ['iPhone', 'ios'],
  ['Windows', 'windows'],
  ['Mac', 'macos'],
]);

/**
 * Each ending starts with its space, so that cutting it off leaves the bare name. The second word
 * is a scope that `whereSaid` knows.
 */
const titleEndings = [
  [' in your team chat', 'team'],
  [' in the branch chat', 'branch'],
  [' on the channel', 'channel'],
  [' in a group chat', 'group'],
] as const;

const thingsSent = new Map([
  ['Sent a picture', 'picture'],
  ['Sent a video', 'video'],
  ['Sent a file', 'file'],
  ['Sent you a message', 'message'],
]);

/**
 * Null means that the pattern did not match, which callers tell apart from an empty string.
 */
const found = (pattern: RegExp, text: string) => pattern.exec(text)?.[1]?.trim() ?? null;
const whoever = (name: string) => (name === 'A colleague' ? notice('colleague') : name);

/** Older servers send only English sentences, which are known by their exact wording. Null for any others. */
export function fromTheOldWords(
  kind: string,
  written: AlertWords,
  automaticSender: string,
): AlertWords | null {
  const { title, body } = written;
  switch (kind) {
    case 'sos': {
      // An empty name is a recognised call from somebody unnamed; null is a title that is not
      // recognised, and leaves the whole alert as it was.
      const name = title === 'Somebody needs help' ? '' : found(/^(.+) needs help$/, title);
      return name === null ? null : callForHelp(name, whereHelpIsNeeded(body));
    }
    case 'call':
      if (title === 'Call ended') return { title: notice('call.ended'), body: '' };
      return body === 'is calling you' ? { title: whoever(title), body: notice('ring.text') } : null;
    case 'invite': {
      const [channel, name] = [found(/^Join (.+)\?$/, title), found(/^(.+) is asking you to join$/, body)];
      return channel === null || name === null ? null : invitation(channel, name);
    }
    case 'update':
      return title === 'A new version of Corvane'
        ? { title: notice('wake.update'), body: update(body) }
        : null;
    case 'broadcast':
      if (title === 'System') return { title: automaticSender, body };
      if (title !== 'Your restriction has ended') return null;
      return restrictionIsOver(body === 'What you can do is back as it was.');
    case 'message':
      return title === 'System' ? { title: automaticSender, body } : message(written);
    default:
      return null;
  }
}

function whereHelpIsNeeded(body: string): string {
  // The `s` flag lets the place run over several lines.
  const near = found(/^(?:Emergency|Asked for help) near (.+)$/s, body);
  if (near) return notice('sos.near', { place: near });
  const lastSeen = found(/^Location was off\. Last seen at (.+)$/s, body);
  if (lastSeen) return notice('sos.lastSeen', { place: lastSeen });
  if (body === 'Asked for help in a conversation') return notice('sos.inChat');
  return body === 'Emergency raised from the field' ? notice('sos.field') : body;
}

function update(body: string): string {
  // "The iPhone app 2.4.1 is ready to install." gives `iPhone` and `2.4.1`, and the map makes that
  // `ios`. Without a match both are empty, `readyToInstall` returns null and the body stays.
  const [, app = '', version = ''] = /^The (\w+) app (\S+) is ready to install\.$/.exec(body) ?? [];
  return readyToInstall(platforms.get(app) ?? '', version) ?? body;
}

function message({ title, body }: AlertWords): AlertWords {
  // "A colleague in a group chat" ends with the `group` ending; the slice leaves "A colleague",
  // which `whoever` puts in the app's words. A title without a known ending stays whole.
  const [ending, scope] = titleEndings.find(([one]) => title.endsWith(one) && title !== one) ?? [];
  return {
    title: ending && scope ? whereSaid(scope, whoever(title.slice(0, -ending.length).trim())) : title,
    body: whatWasSent(thingsSent.get(body) ?? '') ?? body,
  };
}
