/** Sends one synchronous request, and ends. Its answer says nothing: what counts is that there is a connection. */
addEventListener('message', ({ data: address }: MessageEvent<string>) => {
  const request = new XMLHttpRequest();
  request.open('HEAD', address, false);
  request.timeout = 10_000;
  try {
    request.send();
  } catch {
    // Still a dead spot, or a server that lets no other page read this.
  }
  close();
});
