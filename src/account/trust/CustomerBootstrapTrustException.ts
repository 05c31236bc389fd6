import type { ServerAnswer } from '../../network/ServerAnswer.ts';

/** Why a server's signed details were not trusted. The code is for the program; the user gets a sentence for it. */
export class CustomerBootstrapTrustException extends Error {
  override readonly name = 'CustomerBootstrapTrustException';
  readonly code: string;
  /** What came in place of the details, if that is the reason. */
  readonly answer: ServerAnswer | null;

  constructor(code: string, answer: ServerAnswer | null = null) {
    super('Customer bootstrap verification failed.');
    this.code = code;
    this.answer = answer;
  }
}
