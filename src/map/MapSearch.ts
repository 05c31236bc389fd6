import { BehaviorSubject } from 'rxjs';
import type { GazetteerPlace } from '../places/gazetteer/GazetteerPlace.ts';
import type { PlaceGazetteer } from '../places/gazetteer/PlaceGazetteer.ts';

/** What is typed into the map's search, and the places that it finds. */
export class MapSearch {
  readonly isOpen = new BehaviorSubject(false);
  readonly text = new BehaviorSubject('');
  readonly places = new BehaviorSubject<readonly GazetteerPlace[]>([]);

  private readonly gazetteer: PlaceGazetteer;

  constructor(gazetteer: PlaceGazetteer) {
    this.gazetteer = gazetteer;
  }

  open(): void {
    this.isOpen.next(true);
  }

  /** False when it was not open. */
  close(): boolean {
    if (!this.isOpen.value) return false;
    this.isOpen.next(false);
    void this.type('');
    return true;
  }

  async type(text: string): Promise<void> {
    this.text.next(text);
    if (text.trim()) await this.gazetteer.ensureLoaded();
    if (text === this.text.value) this.places.next(this.gazetteer.search(text));
  }
}
