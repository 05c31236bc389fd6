/** For a long stored text that is asked about often, such as on the way of a press: it is read again when it has changed. */
export function rememberingTheLast<T>(read: (text: string) => T): (text: string) => T {
  let last: { text: string; value: T } | undefined;
  return (text) => {
    if (last?.text !== text) last = { text, value: read(text) };
    return last.value;
  };
}
