const neverAPage = /^(image|video|audio)\/[\w.-]+$/;

/**
 * An address for bytes that the page holds, until `release`. It is of our origin, so a tab that is opened on it must
 * not find a page or a drawing there: that would run as the app. Images and players know their bytes without a type.
 */
export function objectAddressOf(bytes: Blob): { readonly address: string; release(): void } {
  const safe = neverAPage.test(bytes.type) ? bytes : bytes.slice(0, bytes.size, 'application/octet-stream');
  const address = URL.createObjectURL(safe);
  return { address, release: () => URL.revokeObjectURL(address) };
}
