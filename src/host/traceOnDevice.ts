/** One line for support. The tag says which part of the app speaks: "CorvaneRing", "CorvanePicture". */
export function traceOnDevice(tag: string, text: string): void {
  console.log(`${tag} ${text}`);
}
