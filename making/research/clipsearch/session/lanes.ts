interface Lane {
  busy: number
  waiting: (() => void)[]
  size: number
}

export type Lanes = Map<string, Lane>

/** How many questions a site gets at once. */
const SITE_LANES: Readonly<Record<string, number>> = {
  youtube: 6,
  searchWeb: 2,
  ddgImages: 2,
  openverse: 4,
  commons: 2,
  wikipedia: 3,
  Pexels: 3,
  Pixabay: 2,
  'picture upload.wikimedia.org': 2,
  'picture pixabay.com': 1,
  'picture cdn.pixabay.com': 1,
  // Each is a program of its own that also encodes.
  pieces: 2,
  wholeVideos: 1,
}
const USUAL_SIZE = 4

/** Runs a task as soon as its lane has room; first come, first served. */
export async function inLane<T>(lanes: Lanes, name: string, task: () => Promise<T>): Promise<T> {
  const lane = lanes.get(name) ?? { busy: 0, waiting: [], size: SITE_LANES[name] ?? USUAL_SIZE }
  lanes.set(name, lane)
  // Whoever leaves hands its place on, so that nobody slips in between.
  if (lane.busy >= lane.size) await new Promise<void>((go) => lane.waiting.push(go))
  else lane.busy++
  try {
    return await task()
  } finally {
    const next = lane.waiting.shift()
    if (next) next()
    else lane.busy--
  }
}
