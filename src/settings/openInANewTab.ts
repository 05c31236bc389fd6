/** Whether a tab opened. With `noopener`, one that the browser has blocked would look like one that it has opened. */
export function openInANewTab(address: string): boolean {
  try {
    const tab = window.open(address, '_blank');
    if (tab) tab.opener = null;
    return tab !== null;
  } catch {
    return false;
  }
}
