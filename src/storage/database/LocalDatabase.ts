export interface Statement {
  sql: string;
  /** Values go in here, each under its name with the dollar sign, and never into the text. */
  bind?: Readonly<Record<string, string | number | null>>;
}

export type Row = Readonly<Record<string, unknown>>;

export interface LocalDatabase {
  /** One transaction: either everything takes effect or nothing. Gives the rows of the last statement. */
  run(...statements: readonly Statement[]): Promise<readonly Row[]>;
}
