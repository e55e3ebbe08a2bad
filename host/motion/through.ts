import type { Size } from '@/common/geometry'
import type { FollowedStretch } from '@/host/bridge'
import type { MotionJob } from './camera'
import type { GrayPicture } from './match'
import { readGray } from './pictures'
import { openStretch } from './stretch'

/** Pictures that are kept to look through backwards; they take half a megabyte each. */
const MOST_EARLIER = 300

interface Follower<Place> {
  next(picture: GrayPicture): Place
}

interface Following<Place> extends FollowedStretch {
  /** Begins to follow it, from that picture. */
  follow(picture: GrayPicture): Follower<Place>
  /** Where it is in that picture. */
  chosen(picture: GrayPicture): Place
  /** Where it stands before the pictures that were kept. */
  lost(place: Place): Place
}

export async function throughFilm<Place>(
  { follow, chosen, lost, from, ...stretch }: Following<Place>,
  { signal, progress }: MotionJob,
) {
  const { fps, first, small, input, filter, seconds } = await openStretch(stretch)
  const chosenAt = Math.max(0, Math.floor((from - first) * fps + 0.001))
  const places: Place[] = []
  const earlier: Uint8Array[] = []
  let follower: Follower<Place> | null = null
  let seen = 0
  const take = (data: Uint8Array) => {
    const picture = { ...small, data }
    seen++
    if (follower) places.push(follower.next(picture))
    else if (seen <= chosenAt) {
      earlier.push(data)
      if (earlier.length > MOST_EARLIER) earlier.shift()
    } else {
      follower = follow(picture)
      const back = follow(picture)
      const before = earlier.toReversed().map((older) => back.next({ ...small, data: older }))
      const start = chosen(picture)
      const oldest = lost(before.at(-1) ?? start)
      places.push(...Array.from({ length: chosenAt - earlier.length }, () => oldest))
      places.push(...before.toReversed(), start)
      earlier.length = 0
    }
    progress(Math.min(100, Math.round((seen / (seconds * fps)) * 100)))
  }
  await readGray([...input, '-vf', filter], small, take, signal)
  if (!places.length) throw new Error('An dieser Stelle hat der Film kein Bild.')
  return { fps, start: first, small, places }
}

/** Percent of a picture as the middle of one of its pixels, and back. */
export const toPixels = ({ x, y }: { x: number; y: number }, { width, height }: Size) => ({
  x: (x / 100) * width - 0.5,
  y: (y / 100) * height - 0.5,
})
export const toPercent = ({ x, y }: { x: number; y: number }, { width, height }: Size) => ({
  x: ((x + 0.5) / width) * 100,
  y: ((y + 0.5) / height) * 100,
})
