import { spawn } from 'node:child_process';
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { PracticeIdentity } from '../server/identity.ts';
import { nginxFolder } from '../tools/nginx.ts';
import { eventually } from './steps.ts';

/** Serves the files of a folder with the configuration that docs/serving.md prints: only the names are this machine's. */
export async function serveAsPrinted(
  folder: string,
  { certificate }: PracticeIdentity,
  { change = (printed: string) => printed }: { change?: ((printed: string) => string) | undefined } = {},
) {
  const nginx = await nginxFolder();
  const place = await mkdtemp(join(tmpdir(), 'corvane-nginx-'));
  const port = await freePort();
  const page = await readFile(join(import.meta.dirname, '../docs/serving.md'), 'utf8');
  const printed = /```nginx\n(.*?)```/s.exec(page)?.[1] ?? '';
  const server = change(printed)
    .replace('listen 443', `listen 127.0.0.1:${port}`)
    .replaceAll('/etc/ssl/radio.example', join(place, 'radio'))
    .replace('server_name radio.example', 'server_name radio.corvane.localhost')
    .replace('/srv/corvane', folder);
  await writeFile(join(place, 'radio.crt'), certificate.cert);
  await writeFile(join(place, 'radio.key'), certificate.key);
  await mkdir(join(place, 'temp'));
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
  await eventually(() => readFile(join(place, 'pid'), 'utf8').catch(() => '')).not.toBe('');
  return {
    origin: `https://radio.corvane.localhost:${port}`,
    async stop(): Promise<void> {
      running.kill();
      await new Promise((ended) => running.once('exit', ended));
      await rm(place, { recursive: true });
    },
  };
}

function freePort(): Promise<number> {
  return new Promise((found) => {
    const server = createServer().listen(0, '127.0.0.1', () => {
      const address = server.address();
      server.close(() => found(typeof address === 'object' && address ? address.port : 0));
    });
  });
}
