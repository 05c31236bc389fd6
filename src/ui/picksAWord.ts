/**
 * The key belongs to an input method, as the Enter does that picks a word. `isComposing` is another question: a phone's
 * keyboard composes each word until the next space, and its "Send" comes in the middle of the last one.
 */
export const picksAWord = ({ keyCode }: { readonly keyCode: number }): boolean => keyCode === 229;
