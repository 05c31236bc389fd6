/** On a page of its own, or in the chat tab: there beside the list, or in its place where there is room for one. */
export type ChatPagePlace = 'ownPage' | 'besideTheList' | 'inPlaceOfTheList';

/** What the private and the group chat page are both given. */
export interface ChatPageProps {
  /** The message to open at; the newest when left out. */
  openAt?: number;
  place?: ChatPagePlace;
  onOpenProfile: (userId: number) => void;
  /** Closes the page: `pushPage`'s own function, or what empties the pane. */
  onClose: () => void;
}
