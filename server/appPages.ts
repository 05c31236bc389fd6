/*
 * Serves the built app from a folder and hands its page to the browser with settings written into
 * it. The static plugin answers for the files, while the page goes through its own routes and, for
 * unknown GET paths, through the not-found handler. The page is read from disk for each request,
 * so a new build shows without a restart.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import files from '@fastify/static';
import type { FastifyInstance, FastifyReply } from 'fastify';
import type { BuildSettings } from '../src/network/buildSettings.ts';
import { stagingName } from './organisation/manifest.ts';
import type { PracticeServer, PracticeServerOptions } from './PracticeServer.ts';
import { printedPolicies } from './printedPolicies.ts';
import { Refusal } from './Refusal.ts';
import { practiceTiles } from './tiles/subject.ts';

const builtApp = fileURLToPath(new URL('../dist', import.meta.url));

/** The built app: its files, and its page under each of its own routes. */
export async function appPages(
  app: FastifyInstance,
  server: PracticeServer,
  { appFolder: folder = builtApp, policy = printedPolicies[0], settings }: PracticeServerOptions,
): Promise<void> {
  // With index left on, the plugin would answer "/" with the page as it was built, without
  // settings or policy. Its own cache header is off because setHeaders writes one.
  await app.register(files, {
    root: folder,
    index: false,
    cacheControl: false,
    setHeaders: (reply, path) => {
      // The names of these files change with what is in them.
      const lasting = path.startsWith(join(folder, 'assets'));
      reply.header('cache-control', lasting ? 'public, max-age=31536000, immutable' : 'no-cache');
    },
  });

  const page = async (reply: FastifyReply, file = 'index.html') => {
    // A file that can't be read becomes null and ends in the 503 below, not in an error.
    const html = await readFile(join(folder, file), 'utf8').catch(() => null);
    if (html === null)
      return reply.code(503).type('text/plain').send('The app is not built yet: npm run build');
    // The later spread wins, so settings from the options replace those derived from the server.
    return reply
      .type('text/html')
      .headers({ 'cache-control': 'no-store', 'content-security-policy': policy })
      .send(withSettings(html, { ...settingsOf(server), ...settings }));
  };
  app.get('/', (_request, reply) => page(reply));
  // Named routes win over the plugin's wildcard, which would send these two files without their
  // settings.
  app.get('/index.html', (_request, reply) => page(reply));
  app.get('/unseen.html', (_request, reply) => page(reply, 'unseen.html'));
  app.setNotFoundHandler((request, reply) => {
    // Parsing drops the query, so a dot in there doesn't make a route look like a file. GET
    // /calls/history gets the page, while a missing /assets/a.js, a POST or anything under /api/
    // is refused.
    const path = new URL(request.url, server.origin).pathname;
    const route = request.method === 'GET' && !path.startsWith('/api/') && !path.includes('.');
    if (!route) throw new Refusal('not_found');
    return page(reply);
  });
}

/** Whatever is not named here stays as it was built. */
export function settingsOf({ origin, identity }: PracticeServer): Partial<BuildSettings> {
  const host = origin.replace('https://', '');
  return {
    panelHost: host,
    stagingHost: host.replace(/^[^:]+/, stagingName),
    legacyCustomerDomain: 'retired.corvane.localhost',
    makerHost: host,
    ...practiceTiles,
    adminRootKeys: `${identity.manifestKey.id}:${identity.manifestKey.publicKey}`,
  };
}

/** The page is itself a text in which a script element ends at the first "</script". */
export function withSettings(html: string, settings: Partial<BuildSettings>): string {
  // JSON reads the escape back as "<", so the values arrive unchanged.
  const json = JSON.stringify(settings).replaceAll('<', '\\u003c');
  const block = /(<script[^>]* id="build-settings"[^>]*>)[^<]*/;
  if (!block.test(html)) throw new Error("The app's page has no block for its settings.");
  // A function puts the text in, because in a replacement string a "$&" within the settings would
  // be expanded.
  return html.replace(block, (_all, start: string) => start + json);
}
