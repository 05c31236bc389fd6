import type { homeTexts } from './homeTexts.ts';
import type { startTexts } from './startTexts.ts';

type Tables = typeof startTexts & typeof homeTexts;
type Area = keyof Tables;

/** Every key that has a text. */
export type AnyTextKey = {
  [A in Area]: Tables[A] extends string ? A : `${A}.${keyof Tables[A] & string}`;
}[Area];

type TextOf<K> = K extends Area
  ? Tables[K]
  : K extends `${infer A extends Area}.${infer Rest}`
    ? Tables[A][Rest & keyof Tables[A]]
    : never;

type NamesIn<Text> = Text extends `${string}{${infer Name}}${infer Rest}` ? Name | NamesIn<Rest> : never;

/** The placeholders in the text of a key: "name" for "{name}". */
export type PlaceholderOf<K extends AnyTextKey> = NamesIn<TextOf<K>>;

/** A key whose text needs no values, as a list of tabs or a table of reasons holds it. */
export type TextKey = { [K in AnyTextKey]: PlaceholderOf<K> extends never ? K : never }[AnyTextKey];
