import { Subject } from 'rxjs';

/** An alert tells of a notice: its id, or an empty text where it has none. */
export const aNoticeCame = new Subject<string>();
