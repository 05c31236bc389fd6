/** One that was made anew has another id, and is known by its name. */
export interface NamedChannel {
  readonly id: string;
  readonly name: string;
}
