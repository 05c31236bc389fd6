/** No script needs more above and below a letter. A tower of them covers the words around it. */
export const withoutTowersOfMarks = (text: string): string => text.replace(/(\p{M}{4})\p{M}+/gu, '$1');
