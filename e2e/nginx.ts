/*
 * Runs a real nginx with the configurations printed in the documentation, so that the tests try
 * out the very text operators copy. The blocks are cut out of the page once, when the module
 * loads; each of the two exported functions puts this machine's names into one of them and hands
 * it to runNginx. That one writes a folder with certificate, configuration and temporary files,
 * starts the process and returns its origin and a stop, which the caller has to call.
 */
import { spawn } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { PracticeIdentity } from '../server/identity.ts';
import type { PracticeServer } from '../server/PracticeServer.ts';
import { nginxFolder } from '../tools/nginx.ts';
import { eventually } from './steps.ts';

/**
 * The order on the page counts: the first nginx block is taken for the app's files, the second for
 * what stands before a server, and later ones are left out.
 */
const page = readFileSync(join(import.meta.dirname, '../docs/serving.md'), 'utf8');
/** The configurations that the page for operators prints: for the app's files, and for what stands before a server. */
const [forTheApp = '', beforeAServer = ''] = [...page.matchAll(/```nginx\n(.*?)```/gs)].map(
  ([, lines]) => lines,
);

/** Serves the files of a folder as printed: only the names are this machine's. */
export function serveAsPrinted(
  folder: string,
  identity: PracticeIdentity,
  { change = (printed: string) => printed }: { change?: ((printed: string) => string) | undefined } = {},
) {
  // The change sees the text as printed, still with /srv/corvane in it; the real folder is put in
  // afterwards.
  return runNginx(change(forTheApp).replace('/srv/corvane', folder), identity);
}

/** Stands before a server as printed, with further lines of the test's own. */
export function standBefore({ origin, identity }: PracticeServer, appOrigin: string, more: string) {
  const lines = beforeAServer
    .replace('http://127.0.0.1:8080', `https://127.0.0.1:${new URL(origin).port}`)
    .replace('https://radio.example', appOrigin);
  // Gives ssl_certificate with .crt and ssl_certificate_key with .key, under the printed path, so
  // that runNginx exchanges it like any other.
  const certificate = ['', '_key'].map(
    (key) => `ssl_certificate${key} /etc/ssl/radio.example${key ? '.key' : '.crt'};`,
  );
  return runNginx(`server { listen 443 ssl http2; ${certificate.join(' ')} ${lines} ${more} }`, identity);
}

async function runNginx(printed: string, { certificate }: PracticeIdentity) {
  const nginx = await nginxFolder();
  const place = await mkdtemp(join(tmpdir(), 'corvane-nginx-'));
  const port = await freePort();
  const server = printed
    .replace('listen 443', `listen 127.0.0.1:${port}`)
    .replaceAll('/etc/ssl/radio.example', join(place, 'radio'))
    .replace('server_name radio.example', 'server_name radio.corvane.localhost');
  await writeFile(join(place, 'radio.crt'), certificate.cert);
  await writeFile(join(place, 'radio.key'), certificate.key);
  await mkdir(join(place, 'temp'));
  // Started by root, nginx would hand its work to a lesser user, who cannot enter a folder made by
  // mkdtemp.
  const user = process.getuid?.() === 0 ? 'user root;' : '';
  const around = `include ${nginx}/etc/nginx/mime.types; default_type application/octet-stream; access_log off;`;
  const temporary = ['client_body', 'proxy', 'fastcgi', 'uwsgi', 'scgi'].map(
    (kind) => `${kind}_temp_path ${place}/temp/${kind};`,
  );
  await writeFile(
    join(place, 'nginx.conf'),
    `${user} daemon off; error_log stderr crit; pid ${place}/pid; events {} http { ${around} ${temporary.join(' ')} ${server} }`,
  );
  const running = spawn(join(nginx, 'usr/sbin/nginx'), ['-p', place, '-c', join(place, 'nginx.conf')], {
    stdio: 'inherit',
  });
  // nginx writes its pid once it has taken its port. Until then the file is missing, which reads
  // as empty here.
  await eventually(() => readFile(join(place, 'pid'), 'utf8').catch(() => '')).not.toBe('');
  return {
    origin: `https://radio.corvane.localhost:${port}`,
    async stop(): Promise<void> {
      running.kill();
      // The folder is removed only after the process has ended, as nginx still uses it until then.
      await new Promise((ended) => running.once('exit', ended));
      await rm(place, { recursive: true });
    },
  };
}

function freePort(): Promise<number> {
  return new Promise((found) => {
    // Port 0 lets the system choose. The listener is closed before the number is given out, so
    // that nginx can take it.
    const server = createServer().listen(0, '127.0.0.1', () => {
      const address = server.address();
      server.close(() => found(typeof address === 'object' && address ? address.port : 0));
    });
  });
}
