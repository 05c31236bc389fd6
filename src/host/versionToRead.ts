import { appVersion } from './appVersion.ts';

const commit = globalThis.document?.querySelector<HTMLMetaElement>('meta[name="commit"]')?.content;

/** For people: two builds in a row may differ in their commit alone. What compares versions takes `appVersion`. */
export const versionToRead = commit ? `${appVersion}.${commit}` : appVersion;
