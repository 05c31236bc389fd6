const known = new Map<PermissionName, PermissionStatus>();

/**
 * What the browser lets this page do; null where it knows no such permission. It keeps each status that it ever gave
 * for as long as the page is open, and up to date, so one is enough. Only right after a question to the person that
 * may take a moment: then ask `afresh`.
 */
export async function browserPermission(
  name: PermissionName,
  { afresh = false } = {},
): Promise<PermissionStatus | null> {
  const before = afresh ? undefined : known.get(name);
  if (before) return before;
  try {
    const status = await navigator.permissions.query({ name });
    known.set(name, status);
    return status;
  } catch {
    return null;
  }
}
