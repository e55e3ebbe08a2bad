/*
 * Picks a handful of moments that show a film from far, middle and near, then finds the one that
 * suits a shot's framing. The picks are greedy and their order matters: wide, medium and close
 * come first, and extras fill what room is left. Each accepted moment blocks later ones too near
 * to it in time.
 */
import { topSceneFrames } from './places'
import { sizeClassOf } from './sizes'
import type { ReferenceStory, SceneFrame } from './types'

type LookRole = 'wide' | 'medium' | 'close' | 'extra'

/** A moment that shows how a film looks. */
interface LookFrame {
  t: number
  role: LookRole
}

const APART = 1.5

const isWide = ({ size, wide }: SceneFrame) =>
  sizeClassOf(size) === 'wide' || (sizeClassOf(size) !== 'close' && (wide ?? 0) >= 0.5)

/**
 * With a known size that alone decides. Without one, somebody must be seen and `wide` must lie
 * strictly between 0.25 and 0.75, so 0.6 can pass both as wide and as medium.
 */
const isMedium = ({ size, wide, people }: SceneFrame) =>
  size ? sizeClassOf(size) === 'medium' : (people ?? 0) > 0 && (wide ?? 0) > 0.25 && (wide ?? 0) < 0.75

const longestFirst = (frames: readonly SceneFrame[]) => [...frames].sort((a, b) => b.seconds - a.seconds)

/** A few moments that show a film's look from far and near. */
export function pickLookFrames(story: ReferenceStory, count = 6): LookFrame[] {
  const { candidateTimes, sceneFrames, people } = story
  const frames: LookFrame[] = []
  const take = (t: number | undefined, role: LookRole) => {
    // A missing time is compared as 0 here; the next check drops it whatever comes out.
    const isFree = frames.every((frame) => Math.abs(frame.t - (t ?? 0)) >= APART)
    if (typeof t === 'number' && Number.isFinite(t) && isFree && frames.length < count)
      frames.push({ t, role })
  }

  const [widest] = topSceneFrames(story, 1)
  if (candidateTimes.length > 0) take(candidateTimes[0], 'wide')
  else if (widest) take(widest.t, isWide(widest) ? 'wide' : 'extra')

  take(longestFirst(sceneFrames.filter(isMedium))[0]?.t, 'medium')

  const [face] = people
    .filter(({ view }) => view && view.from !== 'person box')
    .sort((a, b) => b.seen - a.seen)
  take(face?.view?.t ?? sceneFrames.find(({ size }) => sizeClassOf(size) === 'close')?.t, 'close')

  for (const t of candidateTimes) take(t, 'extra')
  for (const { t } of longestFirst(sceneFrames)) take(t, 'extra')
  return frames
}

export function lookFrameForShot(frames: readonly LookFrame[], framing: string): LookFrame | null {
  let role: LookRole = 'medium'
  // Close words win over wide ones: "wide detail" gives `close`.
  if (/close|detail|insert/.test(framing)) role = 'close'
  else if (/wide|full|establish/.test(framing)) role = 'wide'
  const ofRole = (wanted: LookRole) => frames.find((frame) => frame.role === wanted)
  return ofRole(role) ?? ofRole('medium') ?? frames[0] ?? null
}
