import { NEVER, type Observable } from 'rxjs';

/** The window of a desktop build. Until there is one, nothing is running here and its streams stay silent. */
export class WindowsShell {
  static readonly instance = new WindowsShell();

  readonly running = false;
  readonly shown: Observable<boolean> = NEVER;
  readonly openedWith: Observable<string[]> = NEVER;
  readonly closeAsked: Observable<void> = NEVER;

  start(): void {}

  /** For a pressed notice: phones and browsers bring the app to the front by themselves. */
  async bringToFront(): Promise<void> {}
}
