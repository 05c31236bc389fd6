import type { Row, Statement } from './LocalDatabase.ts';

/** Where the worker that holds the file says its address, and where a new window asks for it. */
export const meetingPlace = 'corvane_database';

export interface Question {
  id: number;
  answerTo: string;
  statements: readonly Statement[];
}

export interface Answer {
  id: number;
  rows?: readonly Row[];
  error?: string;
}
