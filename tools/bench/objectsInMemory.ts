import type { Page } from 'playwright-core';

/**
 * All that the page keeps. Without the code that the browser compiles as it goes, and without its tables of weak
 * references: they keep nothing, and are as large as the garbage happened to be before it was collected.
 */
export async function objectsInMemory(page: Page): Promise<{ type: string; name: string; bytes: number }[]> {
  const session = await page.context().newCDPSession(page);
  const chunks: string[] = [];
  session.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => chunks.push(chunk));
  await session.send('HeapProfiler.takeHeapSnapshot');
  await session.detach();
  const { snapshot, nodes, strings } = JSON.parse(chunks.join(''));
  const { node_fields: fields, node_types: types } = snapshot.meta;
  const [type, name, size] = ['type', 'name', 'self_size'].map((field) => fields.indexOf(field));
  const objects = [];
  for (let node = 0; node < nodes.length; node += fields.length) {
    objects.push({
      type: types[0][nodes[node + type]],
      name: strings[nodes[node + name]],
      bytes: nodes[node + size],
    });
  }
  const isWeak = /^system \/ WeakArrayList|^blink::HeapHashTableBacking.*WeakMemberTag/;
  return objects.filter((one) => one.type !== 'code' && !isWeak.test(one.name));
}
