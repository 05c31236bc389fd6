/*
 * Reads which device a request comes from and decides whether a person may use it. admitDevice
 * looks the device up by person and fingerprint together, adds an unknown one under the person's
 * own terms, and then refuses it if its approval says so. Guests and people asking to join go
 * round that decision with addDevice, which approves by default.
 */
import type { FastifyRequest } from 'fastify';
import { readObject, readText } from '../../src/host/readers.ts';
import type { Approval, Organisation, Person } from '../organisation/records.ts';
import { Refusal, type RefusalCode } from '../Refusal.ts';
import type { Device } from './records.ts';

/** A device as it describes itself. */
interface CallingDevice {
  fingerprintHash: string;
  displayName: string;
  kind: string;
}

/**
 * Approvals with no entry here, such as approved, let the device in.
 */
const refusals: Partial<Record<Approval, RefusalCode>> = {
  pending: 'customer_device_pending',
  rejected: 'customer_device_rejected',
  disabled: 'device_disabled',
};

export function deviceOn({ body }: FastifyRequest): CallingDevice {
  const { device, client_platform: platform } = readObject(body) ?? {};
  const fingerprintHash = readText(readObject(device)?.device_fingerprint_hash) ?? '';
  // A missing fingerprint becomes the empty text and fails here too.
  if (!/^sha256:[\da-f]{64}$/.test(fingerprintHash)) throw new Refusal('request_malformed');
  return {
    fingerprintHash,
    displayName: readText(readObject(device)?.display_name) ?? '',
    kind: readText(readObject(platform)?.device_kind) ?? '',
  };
}

export function findDevice(
  { devices }: Organisation,
  { personId, fingerprintHash }: Pick<Device, 'personId' | 'fingerprintHash'>,
): Device | undefined {
  return devices.find((one) => one.personId === personId && one.fingerprintHash === fingerprintHash);
}

/** Lets somebody in on a device, or refuses it. A new one that has to wait is on the list from then on. */
export function admitDevice(organisation: Organisation, person: Person, calling: CallingDevice): void {
  // The kind and the limit are checked just for an unknown device, so a known one still gets in
  // when the list is full.
  const device =
    findDevice(organisation, { ...calling, personId: person.id }) ??
    addDevice(organisation, person, calling, approvalOfANewOne(organisation, person, calling));
  // Before the refusal, so a waiting device also keeps its latest name.
  device.displayName = calling.displayName;
  const refusal = refusals[device.approval];
  if (refusal) throw new Refusal(refusal);
}

export function addDevice(
  { devices }: Organisation,
  { id: personId }: Person,
  { fingerprintHash, displayName }: CallingDevice,
  approval: Approval = 'approved',
): Device {
  const device = { fingerprintHash, displayName, personId, approval };
  devices.push(device);
  return device;
}

function approvalOfANewOne({ devices }: Organisation, person: Person, { kind }: CallingDevice): Approval {
  const { needApproval, most, kinds } = person.newDevices;
  if (kinds && !kinds.includes(kind)) throw new Refusal('customer_device_kind_not_allowed');
  // Pending and disabled devices take up room, rejected ones do not. With most at 2, one approved
  // and one pending device stop a third.
  const own = devices.filter(({ personId, approval }) => personId === person.id && approval !== 'rejected');
  if (most !== null && own.length >= most) throw new Refusal('customer_device_limit_reached');
  return needApproval ? 'pending' : 'approved';
}
