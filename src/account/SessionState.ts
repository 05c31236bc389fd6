import { Subject } from 'rxjs';

/** Says that the sign-in may read differently now. It carries nothing: whoever hears it asks BootstrapRouteGuard. */
export const SessionState = { instance: new Subject<void>() };
