// @vitest-environment jsdom
import { expect, it } from 'vitest';
import { appVersion } from './appVersion.ts';

it('tells two builds of one version apart in a report, and says nothing else to a server that compares versions', async () => {
  // The commit is read once, when versionToRead is loaded, so the tag has to be in the page before
  // the imports below.
  document.head.innerHTML = '<meta name="commit" content="1a2b3c4">';
  const { describeIncident } = await import('../reporting/errors/describeIncident.ts');
  const { ThisAppsPlatformDescriptor } = await import('./ThisAppsPlatformDescriptor.ts');
  const { payload } = describeIncident(new Error('Lost'), { fatal: false, source: 'test' });
  expect(payload.app_version).toBe(`${appVersion}.1a2b3c4`);
  const { app_version, app_build } = ThisAppsPlatformDescriptor.build();
  // Version and build, joined by a plus, give appVersion again, without the commit.
  expect(`${app_version}+${app_build}`).toBe(appVersion);
});
