const all = {
  /** An SOS cuts in on whoever speaks, and no more: its sender has no floor, and the others may press. */
  sosHasNoFloor: true,
  /** What becomes of somebody's floor is told to everybody on the channel. */
  floorIsToldToAll: true,
  /** Nobody who comes is told of the alerts that are running, and those of lost connections are not ended. */
  alertsAreToldOnce: true,
  /** An admission opens one connection. Whoever comes with it again is refused in ever other words. */
  admissionsOpenOnce: true,
  /** A join is acknowledged with a mere yes, and whoever comes is named among the others. */
  joinsAreToldLoosely: true,
  /** In each run of the service the news of an account count from 1, alerts among them. */
  newsCountFromOne: true,
  /** Other programs may share pictures on a channel. */
  picturesAreTaken: true,
  /** Whoever opens a stream is told of it like the others: before they get its id, and not that it is theirs. */
  ownStreamsAreTold: true,
};

/** What a voice service may do and this one does only when it is asked to: the app has to manage with it. */
export type Hardships = Partial<typeof all>;

export const hardshipsIn = (hard: boolean | Hardships): Hardships => (hard === true ? all : hard || {});
