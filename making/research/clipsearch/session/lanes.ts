import { createGate } from '@/common/async'
import { getOrMake } from '@/common/basics'

export type Lanes = Map<string, ReturnType<typeof createGate>>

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
export const inLane = <T>(lanes: Lanes, name: string, task: () => Promise<T>): Promise<T> =>
  getOrMake(lanes, name, () => createGate(SITE_LANES[name] ?? USUAL_SIZE))(task)
