/** For what may fail without harm. It is waited for no longer than given. */
export async function quietly(work: () => unknown, waitAtMost?: number): Promise<void> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<void>((resolve) => {
    if (waitAtMost !== undefined) timer = setTimeout(resolve, waitAtMost);
  });
  try {
    await Promise.race([work(), late]);
  } catch {
    // As promised.
  } finally {
    clearTimeout(timer);
  }
}
