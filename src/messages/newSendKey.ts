/** Goes with every picture and video of one send, so that they are shown as one album. */
export function newSendKey(): string {
  const microseconds = Math.floor((performance.timeOrigin + performance.now()) * 1000);
  return `s${microseconds.toString(36)}-${Math.floor(Math.random() * 2 ** 20).toString(36)}`;
}
