import { SessionPart } from './SessionPart.ts';

/** Cries for help on the channel: this person's own, and the others'. */
export class SosCalls extends SessionPart {
  async sosStart(): Promise<void> {}

  async sosEnd(): Promise<void> {}

  alertStarted(_payload: unknown): void {}

  alertEnded(_payload: unknown): void {}

  /** After a break nobody may know any more that this person still needs help. */
  announceAgain(room: string): void {
    const { sosRequestId: request_id, displayName: name, socketId: socket_id } = this.state;
    if (!request_id || !this.session.notices.allowsCustomerFeature('sos')) return;
    void this.session.requests.socketRequestWithTimeout('ptt-start-sos', {
      room,
      name,
      socket_id,
      request_id,
      priority: 'emergency',
      interrupt_floor: true,
      action: 'start',
    });
  }
}
