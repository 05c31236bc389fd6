import { dismissTopModal } from './modals.ts';

/** Takes one back press; true when it was meant for it. */
type BackStop = () => boolean;

const stops: BackStop[] = [];
const ofTheFrame: BackStop[] = [];

function addTo(list: BackStop[], stop: BackStop): () => void {
  const entry: BackStop = () => stop();
  list.push(entry);
  return () => {
    const at = list.indexOf(entry);
    if (at >= 0) list.splice(at, 1);
  };
}

const offerTo = (list: BackStop[]) => list.toReversed().some((stop) => stop());

/**
 * Who wants a back press before the page is left. Sheets and dialogs need not ask: they always take it. Escape goes the same
 * way, and the header's arrow is `Pages.back`.
 */
export const BackStops = {
  /** Gives the function that takes exactly this stop away again. */
  add: (stop: BackStop): (() => void) => addTo(stops, stop),

  /** The frame's turn comes when no page lies over it. A press that it doesn't take leaves the app. */
  addForTheFrame: (stop: BackStop): (() => void) => addTo(ofTheFrame, stop),

  /** Offers one back press, to the newest first. True when one took it. */
  offer: (): boolean => dismissTopModal() || offerTo(stops),

  offerToTheFrame: (): boolean => offerTo(ofTheFrame),
};
