/** Where a press came from. */
export type PttInputSource = 'ui' | 'hardware' | 'service' | 'notification';

/** What the screens and the keys do on the channel. Not there yet: nobody can join one, so nothing happens. */
export class SocketBloc {
  startRecord(_source: PttInputSource): void {}
  stopRecord(_source: PttInputSource): void {}
  togglePtt(_source: PttInputSource): void {}
  userSosStart(): void {}
  userSosEnd(): void {}
  leave(): void {}
}

declare module '../services.ts' {
  interface ServiceTypes {
    SocketBloc: SocketBloc;
  }
}
