// What a page and the service worker agree on. Types only: a worker that shares code with the page doesn't register.

/** The player's requests below this path go to the page that made them. */
export type ArrivingPath = '/arriving-video/';

/** With this in its address the worker keeps none of the app's files. */
export type VideosOnly = '?videos-only';

/** Comes with the port for its answer. */
export interface VideoQuestion {
  readonly videoPath: string;
  readonly range: string | null;
}

export interface VideoAnswer {
  readonly status: number;
  readonly headers: Record<string, string>;
  readonly body: ReadableStream<Uint8Array> | null;
}
