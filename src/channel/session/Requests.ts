import { readObject } from '../../host/readers.ts';
import { SessionPart } from './SessionPart.ts';

/** Stands where an answer would, when none came. */
export const noAnswer = Symbol('no answer');

const waitsFor = 10_000;

type Payload = Readonly<Record<string, unknown>>;

interface Acknowledgement {
  /** Handed the answer whenever it comes, also when the request has been given up. */
  take?: ((answer: unknown) => void) | undefined;
  /** An acknowledgement that says nothing counts as none. */
  mustSaySomething?: boolean;
}

/** Every request to the voice service goes through here. Each ends within ten seconds, one way or the other. */
export class Requests extends SessionPart {
  /** How many were answered in time. */
  private answered = 0;

  /** Whether the service acknowledged the request. */
  async socketRequestWithTimeout(
    event: string,
    payload: Payload,
    ackCallback?: (answer: unknown) => void,
  ): Promise<boolean> {
    const answer = await this.ask(event, payload, { take: ackCallback, mustSaySomething: true });
    return answer !== noAnswer;
  }

  /** False when the service refused it, null when nobody knows. */
  async isTaken(event: string, payload: Payload): Promise<boolean | null> {
    let isRefused = false;
    const isAnswered = await this.socketRequestWithTimeout(event, payload, (answer) => {
      isRefused = readObject(answer)?.ok === false;
    });
    return isAnswered ? !isRefused : null;
  }

  /** What the service answered, or `noAnswer`. */
  socketRequestResponseWithTimeout(
    event: string,
    payload: Payload,
    ackCallback?: (answer: unknown) => void,
  ): Promise<unknown> {
    return this.ask(event, payload, { take: ackCallback });
  }

  private async ask(event: string, payload: Payload, wanted: Acknowledgement = {}): Promise<unknown> {
    const answeredBefore = this.answered;
    try {
      if (!this.line.isConnected) return noAnswer;
      const answer = await this.emitWithTimeout(event, payload, wanted.take);
      // An older service doesn't know every event. Whoever answers others meanwhile has a good line.
      if (answer === noAnswer && this.answered > answeredBefore) return noAnswer;
      if (answer === noAnswer || (wanted.mustSaySomething && answer === null)) {
        this.failed(true);
        return noAnswer;
      }
      this.answered += 1;
      this.session.guardrails.recordSocketRequestSucceeded();
      return answer;
    } catch {
      this.failed(false);
      return noAnswer;
    }
  }

  private emitWithTimeout(
    event: string,
    payload: Payload,
    take?: (answer: unknown) => void,
  ): Promise<unknown> {
    return new Promise((resolve, reject) => {
      const late = setTimeout(() => resolve(noAnswer), waitsFor);
      this.line.socket?.emit(event, payload, (answer: unknown = null) => {
        clearTimeout(late);
        try {
          take?.(answer);
          resolve(answer);
        } catch (error) {
          reject(error);
        }
      });
    });
  }

  private failed(timedOut: boolean): void {
    this.session.guardrails.recordSocketRequestFailed(timedOut);
    this.session.notices.emitGuardrailNotice(
      timedOut ? 'socket_request_timeout' : 'socket_request_failed',
      'Low connectivity detected. Corvane is reducing retry pressure.',
      { aboutConnection: true },
    );
  }
}
