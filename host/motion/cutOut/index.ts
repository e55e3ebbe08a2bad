/*
 * Strokes painted on one picture grow into a row of outlines in film order. The forward run must
 * come first: its first picture finds the thing and starts two followers, one for each direction.
 * The backward run then takes blocks that are read in film order and turned around, because a
 * follower compares each picture with the one it was given before. Points come in and leave as
 * percent and are pixels of the scaled picture in between.
 */
import { setImmediate } from 'node:timers/promises'
import type { ThingTrack } from '@/common/motion'
import type { Point } from '@/common/project'
import type { Jobs } from '@/host/bridge'
import type { MotionJob } from '../camera'
import type { ColourPicture } from '../fill/ground'
import { readPictures } from '../pictures'
import { openStretch } from '../stretch'
import { findThing, type SeenThing, ThingFollower } from './thing'

/** Pixels of the longer side that is looked at. */
const LONGEST = 480
/** Pictures that are kept to look through backwards; they take a third of a megabyte each. */
const BLOCK = 90

const NOTHING = 'Hier ist nichts zu erkennen. Male länger über das, was ausgeschnitten werden soll.'

/** Cuts a thing out of a film: its outline in the picture where it was painted over, and in all others. */
export async function cutOut(
  { path, start, end, from, inside, outside, reach }: Jobs['motion:cutOut']['input'],
  { signal, progress }: MotionJob,
): Promise<ThingTrack> {
  const { fps, first, small, seconds } = await openStretch({ path, start, end }, LONGEST)
  const count = Math.round(seconds * fps)
  // The 0.001 makes up for rounding: 1.16 s at 25 fps gives a little less than 29, which would
  // fall to picture 28. A time outside of the stretch ends up at its first or last picture.
  const chosenAt = Math.min(count - 1, Math.max(0, Math.floor((from - first) * fps + 0.001)))
  const { width, height } = small
  const timeOf = (index: number) => first + index / fps
  const read = async (at: number, until: number, take: (picture: ColourPicture) => void) => {
    const part = await openStretch({ path, start: timeOf(at), end: timeOf(until) }, LONGEST)
    const seen = (data: Uint8Array) => take({ data, width, height })
    await readPictures([...part.input, '-vf', part.filter], { ...small, format: 'rgb24' }, seen, signal)
  }
  let done = 0
  const tell = () => progress(Math.min(100, Math.round((100 * ++done) / count)))

  const toPixels = ({ x, y }: Point) => ({ x: (x / 100) * width, y: (y / 100) * height })
  const strokes = {
    inside: inside.map((stroke) => stroke.map(toPixels)),
    outside: outside.map((stroke) => stroke.map(toPixels)),
    reach: Math.max(1, (reach / 100) * width),
  }
  const places: SeenThing[] = []
  let forward: ThingFollower | undefined
  let backward: ThingFollower | undefined
  await read(chosenAt, count, (picture) => {
    if (forward) places.push(forward.next(picture))
    else {
      const thing = findThing(picture, strokes)
      if (!thing) throw new Error(NOTHING)
      forward = new ThingFollower(picture, thing)
      // Each follower changes its shape and colours as it goes, so the two directions can't share
      // one.
      backward = new ThingFollower(picture, thing)
      places.push(forward.seen)
    }
    tell()
  })
  if (!backward) throw new Error('An dieser Stelle hat der Film kein Bild.')
  // From picture 200 this reads 110 to 200, 20 to 110 and 0 to 20; each block ends where the one
  // before began.
  for (let until = chosenAt; until > 0; until -= BLOCK) {
    const pictures: ColourPicture[] = []
    await read(Math.max(0, until - BLOCK), until, (picture) => pictures.push(picture))
    for (const picture of pictures.reverse()) {
      signal.throwIfAborted()
      places.unshift(backward.next(picture))
      tell()
      // Others ask the host meanwhile.
      await setImmediate()
    }
  }
  const toPercent = ({ x, y }: Point) => ({ x: (100 * x) / width, y: (100 * y) / height })
  return {
    fps,
    start: first,
    places: places.map((place) => ({ ...place, outline: place.outline.map(toPercent) })),
  }
}
