import { Subject } from 'rxjs';

/** Says that the sign-in may read differently now. It carries nothing: its listeners ask BootstrapRouteGuard. */
export const SessionState = { instance: new Subject<void>() };
