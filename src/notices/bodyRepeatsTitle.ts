/** Whether somebody who hears the body has heard the title too. */
export function bodyRepeatsTitle(title: string, body: string): boolean {
  const [heardTitle, heardBody] = [heard(title), heard(body)];
  if (!heardTitle) return true;
  return heardBody.startsWith(heardTitle) && !/^[\p{L}\p{N}]/u.test(heardBody.slice(heardTitle.length));
}

function heard(text: string): string {
  return text
    .toLowerCase()
    .trim()
    .replace(/\s+/g, ' ')
    .replace(/[\s.!?:،,…؟]+$/, '');
}
