import type { JsonObject } from '../../network/contractReaders.ts';
import { quietly } from '../../network/quietly.ts';

export type WriteHeadsetRow = (name: string, data: JsonObject) => void;

/** A test goes on, and ends as it should, also where its rows can't be written. */
export function writeTestRow(write: WriteHeadsetRow, row: string, data: JsonObject): void {
  void quietly(() => write('quick_test', { test: 'quick', row, ...data }));
}
