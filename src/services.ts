/**
 * The app's long-lived services, each under its name. Empty here: whoever owns a service adds its line
 * beside the class, so that this file knows nobody and everybody can ask it:
 *
 *     declare module '../services.ts' {
 *       interface ServiceTypes {
 *         SocketService: SocketService;
 *       }
 *     }
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the owners of the services
export interface ServiceTypes {}

type ServiceName = keyof ServiceTypes & string;

export class ServiceContainer {
  private readonly makers = new Map<string, () => unknown>();

  /** Built on the first request; the same instance afterwards. */
  lazySingleton<N extends ServiceName>(name: N, build: () => ServiceTypes[N]): void {
    let built: { service: ServiceTypes[N] } | undefined;
    this.add(name, () => {
      built ??= { service: build() };
      return built.service;
    });
  }

  /** A new instance on every request. */
  factory<N extends ServiceName>(name: N, build: () => ServiceTypes[N]): void {
    this.add(name, build);
  }

  /** Built, and waited for, while registering. */
  async builtNow<N extends ServiceName>(name: N, build: () => Promise<ServiceTypes[N]>): Promise<void> {
    const service = await build();
    this.add(name, () => service);
  }

  has(name: ServiceName): boolean {
    return this.makers.has(name);
  }

  get<N extends ServiceName>(name: N): ServiceTypes[N] {
    const make = this.makers.get(name);
    if (!make) throw new Error(`The service ${name} is not registered.`);
    return make() as ServiceTypes[N];
  }

  /** Tests start from an empty container. */
  clear(): void {
    this.makers.clear();
  }

  private add(name: string, make: () => unknown): void {
    if (this.makers.has(name)) throw new Error(`The service ${name} is registered already.`);
    this.makers.set(name, make);
  }
}

export const getIt = new ServiceContainer();
