import { locationSummary, parseLocationMessage } from './ChatLocationMessage.ts';
import { contactOf } from './SharedContact.ts';

/** Names a place or a colleague's card where it is not drawn, in place of its marker. Null for ordinary words. */
export function cardInWords(text: string): string | null {
  const place = parseLocationMessage(text);
  if (place) return locationSummary(place);
  const contact = contactOf({ contact: null, body: text });
  return contact && `Contact · ${contact.name}`;
}
