import type { PttFloorControlState } from '../../channel/PttFloorControlState.ts';
import { SessionPart } from '../../channel/session/SessionPart.ts';

/** Asks for the floor when the talk button goes down, and gives it back when it comes up. */
export class TalkFloor extends SessionPart {
  async push(_room: string, _name: string): Promise<void> {}

  async release(_room: string, _name: string): Promise<void> {}

  /** Tells everybody how the floor stands now. */
  emitFloorState(floor: PttFloorControlState): void {
    const { state, session } = this;
    state.currentFloorState = { ...floor, myPriority: state.myPriority ?? floor.myPriority };
    session.events.floorControl.next(state.currentFloorState);
  }
}
