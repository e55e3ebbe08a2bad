import type { CameraPlacement, RoomPlan, RoomPoint, Shot, ShotLayout } from '@/making/script'
import { centimetres } from './measures'

/** How far the camera is from its subject, in metres, and its lens in millimetres. */
const FRAMINGS: Readonly<Record<string, readonly [distance: number, focalMm: number]>> = {
  detail: [0.8, 85],
  close: [1.2, 50],
  full: [4.5, 28],
}
const MEDIUM = [2.4, 35] as const
const WIDE_MM = 24

/** Degrees around the subject: 0 is in front of it, towards the room's front. */
const VIEWPOINTS: Readonly<Record<string, number>> = {
  left: -55,
  right: 55,
  opposite: 180,
  reverse: 180,
  over_shoulder: 160,
}
/** Metres by which the camera is lifted. */
const ANGLES: Readonly<Record<string, number>> = { low: -0.6, high: 0.9, overhead: 3 }

type Framed = Partial<Pick<Shot, 'framing' | 'viewpoint' | 'angle'>>

const point = (...values: [number, number, number]): RoomPoint => {
  const [x, y, z] = values.map(centimetres)
  return [x!, y!, z!]
}

/** Where the camera of a shot stands and looks. */
export function placeCamera(
  { framing = 'medium', viewpoint = 'master', angle = 'eye' }: Framed,
  { room }: Pick<RoomPlan, 'room'>,
  at: ShotLayout['at'],
  subjectId: string | null,
): CameraPlacement {
  const subject = subjectId === null ? undefined : at[subjectId]
  const lift = ANGLES[angle] ?? 0
  if (!subject || framing === 'wide') {
    const [x, z] = subject?.pos ?? [0, 0.55 * room.depth]
    return {
      pos: point(0, 1.7 + lift, Math.max(-1.5, -0.08 * room.depth)),
      lookAt: point(x / 2, 1.3, z),
      focalMm: WIDE_MM,
    }
  }
  const [x, z] = subject.pos
  const [distance, focalMm] = FRAMINGS[framing] ?? MEDIUM
  const eye = subject.height * (subject.seated ? 0.62 : 0.93)
  const turn = ((VIEWPOINTS[viewpoint] ?? 0) * Math.PI) / 180
  return {
    pos: point(x + Math.sin(turn) * distance, eye + lift, z - Math.cos(turn) * distance),
    lookAt: point(x, framing === 'full' ? 0.6 * eye : eye, z),
    focalMm,
  }
}
