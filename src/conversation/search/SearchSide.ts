/** Which results of the chat tab's search are shown. */
export type SearchSide = 'everything' | 'people' | 'messages';
