/*
 * Turns the update client's answers and errors into results for the entry screen. The questions
 * about version and sources read the installed signer first, so that the server can be told of it;
 * the one about maintenance goes without. All three run through resultOf, which merges payload and
 * message into one value or reduces a failure to a sentence. Download sources then pass a second
 * stage, which fits them to the signer of this install.
 */
import { isAxiosError } from 'axios';
import type { Result } from '../../account/failure.ts';
import { ClientPlatform } from '../../host/ThisAppsPlatformDescriptor.ts';
import { ApiErrorModel, type ApiResponse } from './ApiResponse.ts';
import { isDownloadLink } from './AppDownloadChoice.ts';
import { AppSourcesEntity } from './AppSourcesEntity.ts';
import { InstalledSigner } from './InstalledSigner.ts';
import type { UpdateClient } from './UpdateClient.ts';

export interface VersionCheckEntity {
  readonly message: string;
  readonly platform: string;
  readonly version: string;
  readonly forceUpdate: boolean;
}

export interface MaintenanceCheckEntity {
  readonly message: string;
  readonly platform: string;
  readonly maintenance: boolean;
}

const platform = ClientPlatform.customerPlatform;

/** What the entry screen asks the customer's server about this app. Every failure comes with one sentence. */
export class UpdateRepository {
  private readonly client: UpdateClient;

  constructor(client: UpdateClient) {
    this.client = client;
  }

  checkMaintenance(projectId: string): Promise<Result<MaintenanceCheckEntity>> {
    return resultOf(() => this.client.checkMaintenance(projectId, platform));
  }

  async checkVersion(projectId: string): Promise<Result<VersionCheckEntity>> {
    const { reported } = await InstalledSigner.read();
    return resultOf(() => this.client.checkVersion(projectId, platform, reported));
  }

  async getAppSources(projectId: string): Promise<Result<AppSourcesEntity>> {
    const signer = await InstalledSigner.read();
    const result = await resultOf(() => this.client.getAppSources(projectId, platform, signer.reported));
    if (!result.ok) return result;
    const { official, direct } = result.value;
    // Links and platform are cleaned before forThisInstall chooses among them: an address that is
    // no download link becomes empty, and a platform such as 'windows' becomes unknown.
    const sources = {
      ...result.value,
      official: linkOrNone(official),
      direct: linkOrNone(direct),
      platform: appPlatform(result.value.platform),
      signerNote: '',
    };
    return { ok: true, value: AppSourcesEntity.forThisInstall(sources, signer) };
  }
}

async function resultOf<T>(ask: () => Promise<ApiResponse<T>>): Promise<Result<T & { message: string }>> {
  try {
    const { data, message, error } = await ask();
    // The payloads are objects, so an answer with maintenance: false still counts as data.
    if (data) return { ok: true, value: { ...data, message: message ?? '' } };
    return serverFailure(error?.message ?? message ?? 'Unknown error');
  } catch (error) {
    // The complaints of the payload readers arrive here, and their text names the field.
    if (!isAxiosError(error)) return serverFailure(`Unexpected: ${error}`);
    const body: unknown = error.response?.data;
    // A 404 whose body says why gives the sentence from the body; a cancelled request has no
    // response and falls back to the message of axios.
    return serverFailure(body ? ApiErrorModel.fromDynamic(body).message : error.message || 'Network error');
  }
}

function serverFailure(message: string): Result<never> {
  return { ok: false, failure: { kind: 'ServerFailure', message } };
}

const linkOrNone = (url: string): string => (isDownloadLink(url.trim()) ? url.trim() : '');

function appPlatform(word: string): AppSourcesEntity['platform'] {
  const name = word.toLowerCase();
  return name === 'android' || name === 'ios' ? name : 'unknown';
}
