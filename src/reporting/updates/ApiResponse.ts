import { readBool, readInt, readObject, readText } from '../../host/readers.ts';
import { jsonObject, unreadable } from '../../network/contractReaders.ts';

/** The envelope of the older update and notice service. */
export interface ApiResponse<T> {
  readonly success: boolean;
  readonly status: number | null;
  readonly message: string | null;
  /** Only of a success. */
  readonly data: T | null;
  /** Only of a failure. */
  readonly error: ApiErrorModel | null;
}

export interface ApiErrorModel {
  readonly message: string;
  readonly code: string | null;
  readonly status: number | null;
  /** The error just as it came. */
  readonly extra: Readonly<Record<string, unknown>> | null;
}

export const ApiResponse = {
  /** The service wraps its payload now one way, now another. What fits none of them fails with a SyntaxError. */
  fromJson<T>(body: unknown, readPayload: (payload: unknown) => T): ApiResponse<T> {
    const json = jsonObject(body);
    const payload = json.body ?? json.data ?? json.result ?? null;
    // What the envelope leaves out may stand inside.
    const read = <V>(key: string, reader: (value: unknown) => V | null): V | null => {
      const value = json[key] ?? readObject(payload)?.[key] ?? null;
      return value === null ? null : (reader(value) ?? unreadable(`${key} is of another type.`));
    };
    const success = read('success', readBool) ?? true;
    const error = success ? null : ApiErrorModel.fromDynamic(json.error ?? json.errors ?? payload ?? json);
    return {
      success,
      status: read('status', readInt) ?? error?.status ?? null,
      message: read('message', readText) ?? error?.message ?? null,
      data: success && payload !== null ? readPayload(payload) : null,
      error,
    };
  },
};

export const ApiErrorModel = {
  fromDynamic(value: unknown): ApiErrorModel {
    const json = readObject(value) ?? {};
    const firstText = (...keys: string[]) =>
      keys.map((key) => readText(json[key])).find((text) => text !== null) ?? null;
    return {
      message: readText(value) ?? firstText('message', 'error_description', 'error') ?? 'Unknown error',
      code: firstText('code', 'error_code', 'error'),
      status: readInt(json.status) ?? readInt(json.statusCode),
      extra: readObject(value),
    };
  },
};
