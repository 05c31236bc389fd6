import { AccountRepositoryException } from '../contract/AccountRepositoryException.ts';

/** What the server says when it will not have this session any more. */
export function endsTheSession(error: unknown): boolean {
  if (!(error instanceof AccountRepositoryException)) return false;
  const { code, errorState, userState } = error;
  return (
    code === 'missing_session' ||
    errorState === 'sessionExpired' ||
    errorState === 'invalidCredentials' ||
    userState === 'signInAgain' ||
    userState === 'accessDisabled'
  );
}
