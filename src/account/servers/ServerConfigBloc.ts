import { BehaviorSubject } from 'rxjs';
import type { Failure } from '../failure.ts';
import type { ServerProfileEntity } from './ServerProfileEntity.ts';
import type { SaveServerProfileUseCase, ValidateServerUseCase } from './serverUseCases.ts';

export type ServerConfigState =
  | { kind: 'ServerConfigInitial' }
  | { kind: 'ServerConfigLoading' }
  | { kind: 'ServerValidatedAndSaved' }
  | { kind: 'ServerConfigError'; message: string };

/** Takes a sign-in page from the address that was typed to a trusted server that is in force. */
export class ServerConfigBloc {
  readonly state = new BehaviorSubject<ServerConfigState>({ kind: 'ServerConfigInitial' });

  private readonly saveServerProfile: SaveServerProfileUseCase;
  private readonly validateServer: ValidateServerUseCase;

  constructor(saveServerProfile: SaveServerProfileUseCase, validateServer: ValidateServerUseCase) {
    this.saveServerProfile = saveServerProfile;
    this.validateServer = validateServer;
  }

  /** Gives the server that proved itself, or null. One that is not wanted any more is neither saved nor put in force. */
  async validateAndSaveServer(serverUrl: string, wanted?: AbortSignal): Promise<ServerProfileEntity | null> {
    this.state.next({ kind: 'ServerConfigLoading' });
    const validated = await this.validateServer.execute({ serverUrl });
    if (wanted?.aborted) return null;
    if (!validated.ok) return this.fail(validated.failure);
    const { customerDisplayName, customerApiBaseUrl, rtcSignalingUrl } = validated.value;
    const saved = await this.saveServerProfile.execute({
      name: customerDisplayName,
      baseUrl: customerApiBaseUrl,
      socketUrl: rtcSignalingUrl,
    });
    if (!saved.ok) return this.fail(saved.failure);
    this.state.next({ kind: 'ServerValidatedAndSaved' });
    return saved.value;
  }

  private fail({ message }: Failure): null {
    this.state.next({ kind: 'ServerConfigError', message });
    return null;
  }
}
