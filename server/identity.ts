import 'reflect-metadata';
import {
  createHash,
  createPrivateKey,
  createPublicKey,
  generateKeyPairSync,
  KeyObject,
  randomUUID,
  sign,
  X509Certificate,
} from 'node:crypto';
import { link, mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import {
  ExtendedKeyUsage,
  ExtendedKeyUsageExtension,
  SubjectAlternativeNameExtension,
  X509CertificateGenerator,
} from '@peculiar/x509';
import { readObject, readText } from '../src/host/readers.ts';

/** What the practice servers prove themselves with: made on this machine, known to nobody else. */
export interface PracticeIdentity {
  /** PEM texts, for `corvane.localhost` and the names below it. */
  certificate: { cert: string; key: string };
  /** Base64 of the SHA-256 of the certificate's public key, by which Chromium can be told to trust it. */
  certificateKeyHash: string;
  /** Signs the manifests; the app trusts the one key whose id and public key (base64url) it is told. */
  manifestKey: { id: string; publicKey: string; sign(text: string): string };
}

interface Secrets {
  cert: string;
  key: string;
  manifestKey: string;
}

const practiceFolder = fileURLToPath(new URL('../.practice', import.meta.url));
const day = 86_400_000;

/** All practice servers of this checkout share one identity, so that one pinned key serves for each of them. */
export async function practiceIdentity(folder = practiceFolder): Promise<PracticeIdentity> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const newest = await newestNumber(folder);
  const kept = await read(fileOf(folder, newest));
  if (kept) return kept;
  const made = await makeSecrets();
  return (await keep(made, folder, newest + 1)) ? identityFrom(made) : practiceIdentity(folder);
}

const fileOf = (folder: string, number: number) => join(folder, `identity-${number}.json`);

async function newestNumber(folder: string): Promise<number> {
  const numbers = (await readdir(folder)).map((name) =>
    Number(/^identity-(\d+)\.json$/.exec(name)?.[1] ?? 0),
  );
  return Math.max(0, ...numbers);
}

/** Nothing where there is no identity, or a damaged or expired one. */
async function read(file: string): Promise<PracticeIdentity | undefined> {
  try {
    const stored = readObject(JSON.parse(await readFile(file, 'utf8')));
    const text = (name: keyof Secrets) => readText(stored?.[name]) ?? '';
    return identityFrom({ cert: text('cert'), key: text('key'), manifestKey: text('manifestKey') });
  } catch {
    return undefined;
  }
}

/**
 * A number can be taken only once, and the file is whole when it gets its name: of two starts at the same
 * moment one wins, and the other takes over what that one made.
 */
async function keep(secrets: Secrets, folder: string, number: number): Promise<boolean> {
  const draft = join(folder, `${randomUUID()}.tmp`);
  await writeFile(draft, JSON.stringify(secrets), { mode: 0o600 });
  try {
    await link(draft, fileOf(folder, number));
    await rm(fileOf(folder, number - 1), { force: true });
    return true;
  } catch (error) {
    if (error instanceof Error && 'code' in error && error.code === 'EEXIST') return false;
    throw error;
  } finally {
    await rm(draft, { force: true });
  }
}

async function makeSecrets(): Promise<Secrets> {
  const algorithm = { name: 'ECDSA', namedCurve: 'P-256', hash: 'SHA-256' };
  const keys = await crypto.subtle.generateKey(algorithm, true, ['sign', 'verify']);
  const certificate = await X509CertificateGenerator.createSelfSigned({
    name: 'CN=Corvane practice server',
    keys,
    signingAlgorithm: algorithm,
    // A clock that is set back a little must not refuse the new certificate.
    notBefore: new Date(Date.now() - day),
    notAfter: new Date(Date.now() + 3650 * day),
    extensions: [
      new SubjectAlternativeNameExtension([
        { type: 'dns', value: 'corvane.localhost' },
        { type: 'dns', value: '*.corvane.localhost' },
      ]),
      new ExtendedKeyUsageExtension([ExtendedKeyUsage.serverAuth]),
    ],
  });
  const pem = (key: KeyObject) => key.export({ type: 'pkcs8', format: 'pem' }).toString();
  return {
    cert: certificate.toString('pem'),
    key: pem(KeyObject.from(keys.privateKey)),
    manifestKey: pem(generateKeyPairSync('ed25519').privateKey),
  };
}

function identityFrom({ cert, key, manifestKey }: Secrets): PracticeIdentity {
  const certificate = new X509Certificate(cert);
  if (!certificate.checkPrivateKey(createPrivateKey(key)))
    throw new Error('The certificate has another key.');
  if (certificate.validToDate.getTime() < Date.now() + day) throw new Error('The certificate has expired.');
  const signingKey = createPrivateKey(manifestKey);
  const { crv, x: publicKey } = createPublicKey(signingKey).export({ format: 'jwk' });
  if (crv !== 'Ed25519' || !publicKey) throw new Error('The manifest key is of another kind.');
  return {
    certificate: { cert, key },
    certificateKeyHash: createHash('sha256')
      .update(certificate.publicKey.export({ type: 'spki', format: 'der' }))
      .digest('base64'),
    manifestKey: {
      id: 'practice-key',
      publicKey,
      sign: (text) => sign(null, Buffer.from(text), signingKey).toString('base64url'),
    },
  };
}
