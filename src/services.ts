/** Stands for a service where the class itself can't: it is only an interface, or too much to load for the question. */
export class ServiceKey<T> {
  declare readonly service: T;
  readonly name: string;

  constructor(name: string) {
    this.name = name;
  }
}

/** A service is asked for by its class: `getIt.get(SocketBloc)`. */
type Key<T> = ServiceKey<T> | (abstract new (...args: never[]) => T);

/** The app's long-lived services. */
export class ServiceContainer {
  private readonly makers = new Map<Key<unknown>, () => unknown>();

  /** Built on the first request; the same instance afterwards. */
  lazySingleton<T>(key: Key<T>, build: () => NoInfer<T>): void {
    let built: { service: T } | undefined;
    this.add(key, () => {
      built ??= { service: build() };
      return built.service;
    });
  }

  /** A new instance on every request. */
  factory<T>(key: Key<T>, build: () => NoInfer<T>): void {
    this.add(key, build);
  }

  /** Built, and waited for, while registering. */
  async builtNow<T>(key: Key<T>, build: () => Promise<NoInfer<T>>): Promise<void> {
    const service = await build();
    this.add(key, () => service);
  }

  has(key: Key<unknown>): boolean {
    return this.makers.has(key);
  }

  get<T>(key: Key<T>): T {
    const make = this.makers.get(key);
    if (!make) throw new Error(`The service ${key.name} is not registered.`);
    return make() as T;
  }

  /** Tests start from an empty container. */
  clear(): void {
    this.makers.clear();
  }

  private add(key: Key<unknown>, make: () => unknown): void {
    if (this.makers.has(key)) throw new Error(`The service ${key.name} is registered already.`);
    this.makers.set(key, make);
  }
}

export const getIt = new ServiceContainer();
