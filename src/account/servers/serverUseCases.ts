import type { BaseUseCase, Result } from '../failure.ts';
import { signInFailureMessage } from '../failure.ts';
import type { ServerBootstrapEntity } from './EndpointProfileBootstrapDataSource.ts';
import type { ServerProfileEntity } from './ServerProfileEntity.ts';
import type { ServerProfileRepository } from './ServerProfileRepository.ts';

export interface ValidateServerParams {
  serverUrl: string;
}

export interface SaveServerProfileParams {
  name: string;
  baseUrl: string;
  socketUrl: string;
}

/** For us: the person is told in any case. The caller doesn't wait for it. */
export type ReportsAFailure = (error: unknown, source: string) => void;

export class ValidateServerUseCase implements BaseUseCase<ValidateServerParams, ServerBootstrapEntity> {
  private readonly repository: ServerProfileRepository;
  private readonly report: ReportsAFailure;

  constructor(repository: ServerProfileRepository, report: ReportsAFailure) {
    this.repository = repository;
    this.report = report;
  }

  execute({ serverUrl }: ValidateServerParams): Promise<Result<ServerBootstrapEntity>> {
    return attempt(() => this.repository.validateServer(serverUrl), this.report, 'validate_server');
  }
}

export class SaveServerProfileUseCase implements BaseUseCase<SaveServerProfileParams, ServerProfileEntity> {
  private readonly repository: ServerProfileRepository;
  private readonly report: ReportsAFailure;

  constructor(repository: ServerProfileRepository, report: ReportsAFailure) {
    this.repository = repository;
    this.report = report;
  }

  /** The saved server becomes the active one. */
  execute({ name, baseUrl, socketUrl }: SaveServerProfileParams): Promise<Result<ServerProfileEntity>> {
    return attempt(
      () => this.repository.saveServer(name, baseUrl, socketUrl),
      this.report,
      'save_server_profile',
    );
  }
}

async function attempt<T>(
  work: () => Promise<T>,
  report: ReportsAFailure,
  source: string,
): Promise<Result<T>> {
  try {
    return { ok: true, value: await work() };
  } catch (error) {
    report(error, source);
    return { ok: false, failure: { kind: 'CacheFailure', message: signInFailureMessage(error) } };
  }
}
