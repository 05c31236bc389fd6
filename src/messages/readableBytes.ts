const KB = 1024;
const MB = KB * KB;
const GB = KB * MB;

/** The short form, for lists and notices: "2 KB", "1.5 MB". Nothing for a size that is not known. */
export function readableBytes(count: number): string {
  if (count < 1) return '';
  if (count < KB) return `${count} B`;
  if (count < MB) return `${Math.round(count / KB)} KB`;
  if (count < GB) return `${Number((count / MB).toFixed(count < 10 * MB ? 1 : 0))} MB`;
  return `${Number((count / GB).toFixed(1))} GB`;
}

/** The long form, for progress: it keeps its decimals, so that it does not jump while it counts. */
export function preciseBytes(count: number): string {
  if (count < KB) return `${Math.max(count, 0)} B`;
  if (count < MB) return `${(count / KB).toFixed(1)} KB`;
  if (count < GB) return `${(count / MB).toFixed(1)} MB`;
  return `${(count / GB).toFixed(2)} GB`;
}
