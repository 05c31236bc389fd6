import { Subject } from 'rxjs';

/** Something told of a notice, which the server now lists. */
export const aNoticeCame = new Subject<void>();
