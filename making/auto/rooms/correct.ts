import { isNumber, isRecord } from '@/common/basics'
import { unlessStopped } from '@/making/model'
import type { CameraPlacement, FloorPosition, RoomPlan, RoomPoint, ShotLayout } from '@/making/script'
import { GEOMETRY } from './ask'
import { normaliseRoomPlan, type RoomCast } from './normalise'

interface Correction {
  layout?: RoomPlan | null
  /** The shot that the note speaks of. */
  shotLayout?: ShotLayout | null
  note: string
  askJson?: ((question: { system: string; user: string }) => Promise<object | null>) | null
  cast: readonly RoomCast[]
}

interface CorrectedRoom {
  layout?: RoomPlan
  shot?: { camera?: CameraPlacement; moves?: ShotLayout['moves'] }
}

const SYSTEM = `You are a set designer. You correct the rough 3D blockout of a film scene after the director's note. ${GEOMETRY} Answer as strict JSON only.`

function numbersIn(value: unknown, count: number): number[] | null {
  const numbers = Array.isArray(value) ? value.slice(0, count).map(Number) : []
  return numbers.length === count && numbers.every(Number.isFinite) ? numbers : null
}
const numberOr = (value: unknown, usual: number) => (isNumber(value) ? value : usual)

function cameraIn(answer: unknown): CameraPlacement | null {
  if (!isRecord(answer)) return null
  const [pos, lookAt] = [numbersIn(answer.pos, 3), numbersIn(answer.lookAt, 3)]
  if (!pos || !lookAt) return null
  const focalMm = numberOr(answer.focalMm, 35)
  return { pos: pos as unknown as RoomPoint, lookAt: lookAt as unknown as RoomPoint, focalMm }
}

function movesIn(answer: unknown): ShotLayout['moves'] | null {
  if (!Array.isArray(answer)) return null
  return answer.filter(isRecord).flatMap(({ id, from, to, start, end }) => {
    const [first, last] = [numbersIn(from, 2), numbersIn(to, 2)]
    if (!id || !first || !last) return []
    const ends = { from: first as unknown as FloorPosition, to: last as unknown as FloorPosition }
    return [{ id: String(id), ...ends, start: numberOr(start, 0), end: numberOr(end, 0) }]
  })
}

/** Changes a room, or one shot in it, as the user wants it; null when nothing changes. */
export async function correctRoomPlan(request: Correction): Promise<CorrectedRoom | null> {
  const { layout, shotLayout, note, askJson, cast } = request
  if (!layout || !note || !askJson) return null
  const shown = shotLayout && { camera: shotLayout.camera, moves: shotLayout.moves, at: shotLayout.at }
  const user = [
    `THE LAYOUT: ${JSON.stringify(layout)}`,
    ...(shown ? [`THE FLAGGED SHOT: ${JSON.stringify(shown)}`] : []),
    `THE DIRECTOR'S NOTE: ${note}`,
    'Change exactly what the note asks: positions, sizes, seats, the camera or the moves. Everything else stays as it is.',
    'Answer as JSON: {"layout": the whole corrected layout or null, "shot": {"camera":{"pos":[x,y,z],"lookAt":[x,y,z],"focalMm"} or null,"moves":[{"id","from":[x,z],"to":[x,z],"start","end"}] or null} or null}',
  ].join('\n')
  const answer = await askJson({ system: SYSTEM, user }).catch(unlessStopped(null))
  if (!isRecord(answer)) return null
  const { layout: room, shot } = answer
  const [camera, moves] = isRecord(shot) ? [cameraIn(shot.camera), movesIn(shot.moves)] : [null, null]
  const corrected: CorrectedRoom = {
    ...(isRecord(room) && { layout: normaliseRoomPlan(room, { cast }) }),
    ...((camera || moves) && { shot: { ...(camera && { camera }), ...(moves && { moves }) } }),
  }
  return corrected.layout || corrected.shot ? corrected : null
}
