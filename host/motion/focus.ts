import type { FocusPlace } from '@/common/motion'
import type { MotionJob } from './camera'
import { readGray } from './pictures'
import { openStretch, type Stretch } from './stretch'

const PICTURES_A_SECOND = 5
const WIDTH = 96
/** Codes between two pictures; less is noise. */
const CHANGED = 14
/** Pictures on either side that a place is smoothed over: the view must glide, not jump. */
const AROUND = 5

interface Change {
  x: number
  y: number
  amount: number
}

function changeBetween(before: Uint8Array, now: Uint8Array, width: number, height: number): Change {
  const sum = { x: 0, y: 0, amount: 0 }
  for (let i = 0; i < now.length; i++) {
    const change = Math.abs(now[i]! - before[i]!)
    if (change < CHANGED) continue
    sum.amount += change
    sum.x += change * (i % width)
    sum.y += change * Math.floor(i / width)
  }
  const percent = (total: number, length: number) =>
    sum.amount ? (100 * (total / sum.amount + 0.5)) / length : 50
  return { x: percent(sum.x, width), y: percent(sum.y, height), amount: sum.amount }
}

/** Where a film's picture moves most, over its time. */
export async function motionFocus(job: Stretch, { signal, progress }: MotionJob): Promise<FocusPlace[]> {
  const { width, height, first, seconds } = await openStretch(job)
  const small = { width: WIDTH, height: Math.max(2, 2 * Math.round((WIDTH * height) / width / 2)) }
  const changes: Change[] = []
  let before: Uint8Array | null = null
  let seen = 0
  const reading = ['-ss', `${first}`, '-t', `${seconds}`, '-i', job.path, '-map', '0:V:0', '-vf']
  const filter = `fps=${PICTURES_A_SECOND},scale=${small.width}:${small.height}:flags=area`
  const take = (picture: Uint8Array) => {
    changes.push(changeBetween(before ?? picture, picture, small.width, small.height))
    before = picture
    progress(Math.min(100, Math.round((++seen / PICTURES_A_SECOND / seconds) * 100)))
  }
  await readGray([...reading, filter], small, take, signal)
  if (!changes.length) throw new Error('An dieser Stelle hat der Film kein Bild.')
  let last = { x: 50, y: 50 }
  return changes.map((_, i) => {
    const near = changes.slice(Math.max(0, i - AROUND), i + AROUND + 1)
    const amount = near.reduce((sum, change) => sum + change.amount, 0)
    const mean = (axis: 'x' | 'y') =>
      near.reduce((sum, change) => sum + change[axis] * change.amount, 0) / amount
    // Where nothing moves, the view stays.
    if (amount) last = { x: mean('x'), y: mean('y') }
    return { time: first + i / PICTURES_A_SECOND, ...last }
  })
}
