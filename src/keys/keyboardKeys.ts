interface KeyboardKey {
  /** Android's number, under which a chosen key is stored. */
  readonly keyCode: number;
  /** A browser's name for it. */
  readonly code: string;
  readonly label: string;
}

const digits = [...'0123456789'];

const inARow = (first: number, marks: readonly string[], code: string, label: string): KeyboardKey[] =>
  marks.map((mark, index) => ({ keyCode: first + index, code: code + mark, label: label + mark }));

/** It stands in for "volume down", which is everybody's first talk key. */
export const spaceBar: KeyboardKey = { keyCode: 25, code: 'Space', label: 'Space bar' };

/** The keys that can be chosen in a browser. */
export const keyboardKeys: readonly KeyboardKey[] = [
  spaceBar,
  ...inARow(7, digits, 'Digit', ''),
  ...inARow(29, [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'], 'Key', ''),
  ...inARow(131, [...digits.slice(1), '10', '11', '12'], 'F', 'F'),
  ...inARow(144, digits, 'Numpad', 'Numpad '),
];

/** Whoever chose a key that only a phone has gets the space bar. */
export const keyboardKeyFor = (keyCode: number): KeyboardKey =>
  keyboardKeys.find((key) => key.keyCode === keyCode) ?? spaceBar;
