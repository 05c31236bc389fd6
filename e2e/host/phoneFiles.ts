import type { Route } from 'playwright-core';
import type { HostWire } from './HostWire.ts';

interface PhoneFile {
  bytes: Buffer;
  type: string;
}

const folder = '/phone-files/';

/** The files on the phone that the web view serves to the page. */
export function phoneFiles(wire: HostWire) {
  const byPath = new Map<string, PhoneFile>();
  let serving: Promise<unknown> | undefined;

  function serve(route: Route): Promise<void> {
    const path = decodeURIComponent(new URL(route.request().url()).pathname.slice(folder.length));
    const file = byPath.get(path);
    if (!file) return route.fulfill({ status: 404 });
    if (route.request().method() !== 'DELETE')
      return route.fulfill({ body: file.bytes, contentType: file.type });
    byPath.delete(path);
    return route.fulfill({ status: 204 });
  }

  return {
    byPath,
    async put(path: string, file: PhoneFile): Promise<void> {
      byPath.set(path, file);
      // Not before there is a file: a route makes every request of the page slower.
      serving ??= wire.page.route(`**${folder}*`, serve);
      await serving;
    },
  };
}
