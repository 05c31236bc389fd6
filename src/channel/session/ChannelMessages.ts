import type { CustomerFeature } from '../../account/rights/customerFeatures.ts';
import { readObject } from '../../host/readers.ts';
import { textForm } from '../../network/contractReaders.ts';
import { HandStatusMessage } from '../records/HandStatusMessage.ts';
import { MicStatus } from '../records/MicStatus.ts';
import { PrivatePttMessage } from '../records/PrivatePttMessage.ts';
import { PttMessage } from '../records/PttMessage.ts';
import { socketIdIn } from '../records/payloadReaders.ts';
import { StayPart } from './StayPart.ts';

/** Everything that is said on a channel without speaking: texts, raised hands, reactions, who is muted. */
export class ChannelMessages extends StayPart {
  /** As long as they are on the channel, over every break. */
  private isHandUp = false;

  /** False when it was not sent, null when nobody knows. */
  async message(socketId: string, text: string): Promise<boolean | null> {
    const { roomName: room, displayName: name } = this.line;
    return this.send('channelChat', 'ptt-message', { room, name, socket_id: socketId, message: text });
  }

  /** The same. The service answers none, so it is asked for something after it. */
  async privateMessage(text: string, receiver: string): Promise<boolean | null> {
    if (!this.session.notices.allowsCustomerFeature('privateChat')) return false;
    const { roomName: room, displayName: name, socketId: socket_id, isConnected, socket } = this.line;
    if (!isConnected) {
      this.session.guardrails.recordSocketRequestFailed(false);
      return false;
    }
    socket?.emit('ptt-private-message', { room, name, socket_id, message: text, receiver });
    const hasArrived = await this.stay.sync.hasAll();
    // Whoever writes "Coming" and moves on is told of no doubt.
    return hasArrived || !this.state.isWanted || null;
  }

  handleStatus(room: string, name: string, socketId: string, status: boolean): void {
    this.isHandUp = status;
    void this.send('webrtcPtt', 'ptt-hand-status', { room, name, socket_id: socketId, status });
  }

  /** After a break, nobody knows of it any more. */
  raiseOwnHandAgain(room: string): void {
    const { displayName: name, socketId } = this.line;
    if (!this.isHandUp) return;
    this.handleStatus(room, name, socketId, true);
    const { participants } = this.state;
    this.stay.events.handStatusEvents.next({ message: { room, name, socketId, status: true }, participants });
  }

  sendMicStatus(status: boolean): void {
    const { roomName: room, socketId: socket_id } = this.line;
    void this.send('webrtcPtt', 'ptt-speaker-status', { room, socket_id, status });
  }

  sendReaction(reaction: string): void {
    const { roomName: room, socketId: socket_id, displayName: name } = this.line;
    if (room) void this.send('webrtcPtt', 'ptt-reaction', { room, socket_id, name, reaction });
  }

  messageArrived(payload: unknown): void {
    const message = PttMessage.fromJson(payload);
    if (!message) return;
    this.readAloud('publicChat', message);
    this.stay.events.messages.next(message);
  }

  privateMessageArrived(payload: unknown): void {
    const message = PrivatePttMessage.fromJson(payload);
    if (!message) return;
    this.readAloud('privateChat', message);
    this.stay.events.privateMessages.next(message);
  }

  micStatusArrived(payload: unknown): void {
    const status = MicStatus.fromJson(payload);
    const { participants } = this.state;
    if (status) this.stay.events.micStatusEvents.next({ status, participants });
  }

  handStatusArrived(payload: unknown): void {
    const message = HandStatusMessage.fromJson(payload);
    const { participants } = this.state;
    if (message) this.stay.events.handStatusEvents.next({ message, participants });
  }

  reactionArrived(payload: unknown): void {
    const json = readObject(payload);
    const reaction = textForm(json?.reaction);
    if (!json || !reaction.trim()) return;
    const socketId = socketIdIn(json);
    // A service may send one's own back. That has risen already.
    if (this.line.isOwnSocket(socketId)) return;
    const name = textForm(json.name).trim() || this.stay.roster.nameOf(socketId);
    this.stay.events.reactions.next({ reaction, name, socketId });
  }

  private async send(
    feature: CustomerFeature,
    event: string,
    payload: Readonly<Record<string, unknown>>,
  ): Promise<boolean | null> {
    if (!this.line.isConnected || !this.session.notices.allowsCustomerFeature(feature)) return false;
    return this.session.requests.isTaken(event, payload);
  }

  /** The service sends a person's own messages back to them. They know what they wrote. */
  private readAloud(source: 'publicChat' | 'privateChat', { message, socketId }: PttMessage): void {
    const text = message?.trim();
    const { hooks } = this.session;
    if (text && !this.line.isOwnSocket(socketId)) hooks.readAloud(source, text, hooks.whoIsOver(socketId));
  }
}
