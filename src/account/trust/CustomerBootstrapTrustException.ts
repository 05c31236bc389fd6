/** Why a server's signed details were not trusted. The code is for the program; the user gets a sentence for it. */
export class CustomerBootstrapTrustException extends Error {
  override readonly name = 'CustomerBootstrapTrustException';
  readonly code: string;

  constructor(code: string) {
    super('Customer bootstrap verification failed.');
    this.code = code;
  }
}
