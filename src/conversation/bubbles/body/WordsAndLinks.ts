import { readUrl } from '../../../host/readers.ts';
import { withoutDirectionControls } from '../../../ui/texts/withoutDirectionControls.ts';

export interface LinkInWords {
  readonly start: number;
  /** The place after its last character. */
  readonly end: number;
  readonly address: string;
}

const looksLikeOne = /(?:(?:https?|ftp):\/\/|www\.)[^\s<>"']+/gi;
const closesASentence = new Set('.,;:!?)]}\'"\u00bb\u060c\u061b');
const shortest = 5;
/** In one text. Thousands of links in a conversation stop a slow phone for seconds. */
const most = 30;

/** Finds the web addresses in what somebody wrote. Those after the first thirty stay words. */
export const WordsAndLinks = {
  spansIn(text: string): LinkInWords[] {
    const first = [...text.matchAll(looksLikeOne)].slice(0, most);
    return first.flatMap(({ 0: found, index: start }) => {
      const link = withoutPunctuation(found);
      if (link.length < shortest) return [];
      return [{ start, end: start + link.length, address: WordsAndLinks.addressOf(link) }];
    });
  },

  addressOf(written: string): string {
    const link = withoutDirectionControls(written).trim();
    return /^www\./i.test(link) ? `https://${link}` : link;
  },

  /** The address, and behind it the host that it opens where it reads like another's: `https://good.org@evil.example`. */
  withItsHost(address: string, written = address): string {
    const { protocol = '', host = '' } = readUrl(address) ?? {};
    const begins = `${protocol}//${host}`;
    const saysSo =
      address.toLowerCase().startsWith(begins) && /^[/\\?#:]?$/.test(address.charAt(begins.length));
    return saysSo || !host ? written : `${written} (${host})`;
  },
};

function withoutPunctuation(found: string): string {
  const opensABracket = found.includes('(');
  let end = found.length;
  while (closesASentence.has(found.charAt(end - 1)) && !(opensABracket && found[end - 1] === ')')) end--;
  return found.slice(0, end);
}
