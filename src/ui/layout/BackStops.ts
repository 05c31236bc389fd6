import { dismissTopModal } from './modals.ts';

/** Takes one back press; true when it was meant for it. */
type BackStop = () => boolean;

const stops: BackStop[] = [];

/** Who wants a back press before the page is left. Sheets and dialogs need not ask: they always take it. */
export const BackStops = {
  /** Gives the function that takes exactly this stop away again. */
  add(stop: BackStop): () => void {
    const entry: BackStop = () => stop();
    stops.push(entry);
    return () => {
      const at = stops.indexOf(entry);
      if (at >= 0) stops.splice(at, 1);
    };
  },

  /** Offers one back press, to the newest first. True when somebody took it. */
  offer: (): boolean => dismissTopModal() || [...stops].reverse().some((stop) => stop()),
};
