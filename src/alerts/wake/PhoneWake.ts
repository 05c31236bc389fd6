import { askTheServer } from '../../account/requests/askTheServer.ts';
import { AccountVisit } from '../../account/visit/AccountVisit.ts';
import { pushChannel } from '../../host/channels/pushChannel.ts';
import { bodyOfSuccess } from '../../network/ServerAnswer.ts';
import { inTurn } from '../../storage/withLock.ts';

/** Keeps the server knowing by which token it wakes this phone. A browser has none, and tells it nothing. */
export class PhoneWake {
  static readonly instance = new PhoneWake();

  token: string | null = null;
  /** The token that the server has taken, and for whom: each account that comes needs it anew. */
  private known: { token: string; visit: AccountVisit } | null = null;
  private signingOut: AccountVisit | null = null;

  /** What fails is tried again at the next call. */
  makeSureTheServerKnows(): Promise<void> {
    return inTurn('handing_the_push_token_over', async () => {
      const visit = AccountVisit.current.value;
      if (!visit || visit === this.signingOut) return;
      const token = this.token ?? (await pushChannel.token());
      if (!token || visit.isOver || visit === this.signingOut) return;
      this.token ??= token;
      if (this.known?.token === token && this.known.visit === visit) return;
      const body = { transport: 'fcm', token, platform: 'android' };
      const answer = await askTheServer('/wake/subscribe', { visit, token: 'bearer', body });
      if (bodyOfSuccess(answer)) this.known = { token, visit };
    });
  }

  tokenChanged(token: string): Promise<void> {
    this.token = token;
    return this.makeSureTheServerKnows();
  }

  /** While there is still a session to say it with. */
  async unsubscribe(): Promise<void> {
    this.signingOut = AccountVisit.current.value;
    const token = this.token ?? (await pushChannel.token());
    if (token)
      await askTheServer('/wake/unsubscribe', { visit: this.signingOut, token: 'bearer', body: { token } });
  }

  /** Whatever the server was told, it reaches this phone no more. */
  forget(): Promise<void> {
    this.token = null;
    this.known = null;
    return pushChannel.deleteToken();
  }
}
