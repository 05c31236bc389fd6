/**
 * What a subject needs of those that it may not import. Each of them fills its share in its own `start.ts`. Nothing
 * stands in for a hook that has not been filled.
 */
export class Hooks<T extends object> {
  private readonly hooks: Record<keyof T, unknown>;

  constructor(unfilled: Record<keyof T, null>) {
    this.hooks = unfilled;
  }

  fill(share: Partial<T>): void {
    Object.assign(this.hooks, share);
  }

  get all(): T {
    const missing = Object.entries(this.hooks).flatMap(([name, hook]) => (hook ? [] : [name]));
    if (missing.length > 0) throw new Error(`Nobody has filled the hooks ${missing.join(', ')}.`);
    return this.hooks as T;
  }
}
