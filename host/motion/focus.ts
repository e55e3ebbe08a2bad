/*
 * Finds where a film's picture changes most, as a path of places in percent. FFmpeg delivers small
 * gray pictures at a low rate and each is compared with the one before; the same run marks cuts in
 * its error text. Only when all pictures are read are the changes divided into shots, smoothed
 * within each shot and put together again across the cuts.
 */
import type { FocusPlace } from '@/common/motion'
import { readFrom } from '@/host/media'
import type { MotionJob } from './camera'
import { acrossCuts, cutsIn, inShots, MARK_CUTS } from './cuts'
import { readGray } from './pictures'
import { even, openStretch, type Stretch } from './stretch'

const PICTURES_A_SECOND = 5
const WIDTH = 96
/** Codes between two pictures; less is noise. */
const CHANGED = 14
/** Pictures on either side that a place is smoothed over: the view must glide, not jump. */
const AROUND = 5

type Change = ReturnType<typeof changeBetween>

/**
 * Gives the middle of all changes, where a pixel counts by how much it changed.
 */
function changeBetween(before: Uint8Array, now: Uint8Array, width: number, height: number) {
  const sum = { x: 0, y: 0, amount: 0 }
  for (let i = 0; i < now.length; i++) {
    const change = Math.abs(now[i]! - before[i]!)
    if (change < CHANGED) continue
    sum.amount += change
    sum.x += change * (i % width)
    sum.y += change * Math.floor(i / width)
  }
  // The 0.5 leads to the middle of a pixel: if only column 47 of 96 changes, x is 100 * 47.5 / 96,
  // about 49.5. Without any change it is 50.
  const percent = (total: number, length: number) =>
    sum.amount ? (100 * (total / sum.amount + 0.5)) / length : 50
  return { x: percent(sum.x, width), y: percent(sum.y, height), amount: sum.amount }
}

interface SeenChange extends Change {
  time: number
}

/** Where most moves in one shot. */
function wayThrough(changes: readonly SeenChange[]): FocusPlace[] {
  let last = { x: 50, y: 50 }
  return changes.map(({ time }, i) => {
    // Up to 11 pictures, a little over two seconds; at the ends of a shot the window is cut short.
    const near = changes.slice(Math.max(0, i - AROUND), i + AROUND + 1)
    const amount = near.reduce((sum, change) => sum + change.amount, 0)
    const mean = (axis: 'x' | 'y') =>
      near.reduce((sum, change) => sum + change[axis] * change.amount, 0) / amount
    // Where nothing moves, the view stays.
    if (amount) last = { x: mean('x'), y: mean('y') }
    return { time, ...last }
  })
}

/** Where a film's picture moves most, over its time. */
export async function motionFocus(job: Stretch, { signal, progress }: MotionJob): Promise<FocusPlace[]> {
  const { width, height, first, seconds, fps } = await openStretch(job)
  const small = { width: WIDTH, height: even((WIDTH * height) / width) }
  const changes: SeenChange[] = []
  let before: Uint8Array | null = null
  let said = ''
  const { seek, picture } = await readFrom(job.path, first, seconds)
  const reading = [...seek, '-i', job.path, '-map', '0:V:0', '-vf']
  const size = `scale=${small.width}:${small.height}:flags=area`
  const filter = [...picture, size, MARK_CUTS, `fps=${PICTURES_A_SECOND}`].join()
  const take = (picture: Uint8Array) => {
    // Counted before the push, so the first picture lies at first and the third 0.4 seconds later.
    const time = first + changes.length / PICTURES_A_SECOND
    // The first picture is compared with itself and so adds no movement.
    changes.push({ time, ...changeBetween(before ?? picture, picture, small.width, small.height) })
    // Can be kept without a copy, because readPictures fills a new array for each picture.
    before = picture
    progress(Math.min(100, Math.round((changes.length / PICTURES_A_SECOND / seconds) * 100)))
  }
  await readGray([...reading, filter], small, take, signal, (text) => {
    said += text
  })
  if (!changes.length) throw new Error('An dieser Stelle hat der Film kein Bild.')
  // Cuts are counted from the start of the reading; one at the very start divides nothing and is
  // left out.
  const cuts = cutsIn(said)
    .map((cut) => first + cut)
    .filter((cut) => cut > first)
  // Everything changes at a cut, and that is no movement.
  const shots = inShots(changes, cuts).map((shot, i) =>
    wayThrough(shot.map((change, k) => (i && !k ? { ...change, amount: 0 } : change))),
  )
  return acrossCuts(shots, cuts, fps)
}
