import type { FaceLight } from '@/common/colour'
import type { MotionJob } from '../camera'
import type { Stretch } from '../stretch'
import { type Look, lookForFaces } from './look'

const LOOKS_A_SECOND = 2
/** Of long stretches the light is known in larger steps. */
const MOST_LOOKS = 240
/** Looks for which a face that turns away stays the same one. */
const PATIENCE = 4

/** The light of the largest face. One that is seen again soon keeps what it had. */
export function lightIn(looks: readonly Look[]): FaceLight[] {
  const lights = looks.map(({ faces }) => faces.toSorted((a, b) => b.width - a.width)[0]?.light ?? null)
  return looks.map(({ time }, at) => {
    const before = lights.slice(0, at + 1).findLastIndex((light) => light !== null)
    const after = lights.findIndex((light, i) => i >= at && light !== null)
    const isSeen = before >= 0 && after >= 0 && after - before <= PATIENCE
    return [time, isSeen ? lights[before]! : null]
  })
}

/** How light the faces are, over a film's time. */
export async function faceLight(stretch: Stretch, job: MotionJob): Promise<FaceLight[]> {
  const rate = Math.min(LOOKS_A_SECOND, MOST_LOOKS / (stretch.end - stretch.start))
  const { looks } = await lookForFaces(stretch, job, { rate, every: 1 })
  if (!looks.some(({ faces }) => faces.length)) throw new Error('Hier ist kein Gesicht zu sehen.')
  return lightIn(looks)
}
