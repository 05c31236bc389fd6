/*
 * Describes a stored server and rebuilds it from parsed JSON, field by field, giving null when an
 * essential one is missing. Whether it is trusted is worked out from the clock at each call and
 * not stored.
 */
import { readObject, readText } from '../../host/readers.ts';
import { timeUntil } from '../../host/timeUntil.ts';
import { parseIsoDate } from '../../network/isoDate.ts';

/** A customer's server that has proved itself on this device. */
export interface ServerProfileEntity {
  readonly id: string;
  readonly name: string;
  readonly baseUrl: string;
  readonly socketUrl: string;
  readonly createdAt: Date;
  readonly trustedBootstrap: boolean;
  /** From then on the server must prove itself again. */
  readonly trustExpiresAt: Date | null;
  readonly lastUsedAt: Date | null;
}

export const ServerProfileEntity = {
  /** Null for a damaged one. */
  fromJson(value: unknown): ServerProfileEntity | null {
    // What is no object becomes an empty one and fails the check below.
    const json = readObject(value) ?? {};
    const [id, name, baseUrl, socketUrl] = [json.id, json.name, json.baseUrl, json.socketUrl].map(readText);
    const createdAt = readDate(json.createdAt);
    // An empty id or address is as bad as a missing one; a missing name is not and becomes "".
    if (!id || !baseUrl || !socketUrl || !createdAt) return null;
    return {
      id,
      name: name ?? '',
      baseUrl,
      socketUrl,
      createdAt,
      trustedBootstrap: json.trustedBootstrap === true,
      trustExpiresAt: readDate(json.trustExpiresAt),
      lastUsedAt: readDate(json.lastUsedAt),
    };
  },

  // Both the flag and an expiry in the future are needed; a profile without an expiry is never
  // trusted.
  isTrusted: ({ trustedBootstrap, trustExpiresAt }: ServerProfileEntity): boolean =>
    trustedBootstrap && trustExpiresAt !== null && timeUntil(trustExpiresAt) > 0,
};

function readDate(value: unknown): Date | null {
  return parseIsoDate(readText(value) ?? '');
}
