import { notBuiltYet } from '../notBuiltYet.ts';

/** The call that the person is on. Not there yet. */
export const OngoingCall = {
  instance: {
    /** Ends when the server knows. */
    async hangUp(): Promise<void> {
      notBuiltYet('calls');
    },
  },
};
