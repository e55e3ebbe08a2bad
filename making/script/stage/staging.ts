import { tenths } from '@/common/basics'
import type { Entity, Shot } from '../records'
import { callName } from '../words/characters'
import { letterWords } from '../words/motion'
import { wholeWords } from '../words/values'

const WALKING = 1.2
const RUNNING = 3
const STOPS_BEFORE = 1
const USUAL_CLIP = 4

const MOVES = wholeWords(
  'walk,walks,walking,step,steps,stride,strides,crosses,run,runs,approaches,goes,moves,paces,wanders,enters,' +
    'leaves,backs away,retreats',
)
const RUNS = wholeWords('runs run running sprint sprints dash dashes race races rushes')
const STEPS_BACK = wholeWords(['back away', 'backs away', 'retreats', 'steps back'])
const HEADING =
  /(?<!\p{L})(?:up to|over to|across to|towards|toward|into|to|at)\s+(?:the\s+)?(\p{L}[\p{L} ]{1,38}\p{L})/giu

/** Metres: x from left to right, z away from the camera. */
interface FloorPoint {
  x: number
  z: number
}

export interface Floor {
  anchors: ({ name: string } & FloorPoint)[]
  people: Record<string, FloorPoint>
}

type Names = ReadonlyMap<string, Pick<Entity, 'name'>>
type MovingShot = Shot & { quantisedSeconds?: number }

/** The point that a movement heads for: a person, or an anchor that its words name. */
function targetOf(
  floor: Floor,
  shot: Shot,
  mover: string,
  names: Names,
  text: string,
): FloorPoint | undefined {
  if (shot.target !== mover && floor.people[shot.target]) return floor.people[shot.target]
  for (const [, phrase = ''] of text.matchAll(HEADING)) {
    const words = letterWords(phrase)
    const anchor = floor.anchors.find(({ name }) => {
      const anchorWords = letterWords(name)
      return words.includes(anchorWords.at(-1) ?? '') || anchorWords.includes(words[0] ?? '')
    })
    if (anchor) return anchor
    const person = Object.keys(floor.people).find(
      (id) => id !== mover && words.includes(letterWords(callName(names.get(id)?.name ?? id))[0] ?? ''),
    )
    if (person) return floor.people[person]
  }
  return undefined
}

function moved(from: FloorPoint, shot: Shot, reach: number, target: FloorPoint | undefined): FloorPoint {
  if (target) {
    const way = Math.hypot(target.x - from.x, target.z - from.z)
    const share = way > STOPS_BEFORE ? Math.min(reach, way - STOPS_BEFORE) / way : 0
    return { x: from.x + (target.x - from.x) * share, z: from.z + (target.z - from.z) * share }
  }
  const deeper = shot.viewpoint === 'opposite' ? -reach : reach
  if (shot.travel === 'away') return { ...from, z: from.z + deeper }
  if (STEPS_BACK.test(shot.subjectAction)) return { ...from, z: from.z - 1 }
  if (shot.travel === 'toward') return { ...from, z: from.z - deeper }
  if (!wholeWords(['across']).test(shot.subjectAction)) return from
  return { ...from, x: from.x <= 0 ? from.x + reach : from.x - reach }
}

export function advanceStaging(floor: Floor, shot: MovingShot, names: Names): Floor {
  const mover = shot.entityIds.find((id) => floor.people[id])
  const text = `${shot.subjectAction}. ${shot.action}`
  if (!mover || !(shot.travel || MOVES.test(text))) return floor
  const seconds = shot.quantisedSeconds || USUAL_CLIP
  const reach = seconds * (RUNS.test(text) ? RUNNING : WALKING)
  const { x, z } = moved(floor.people[mover]!, shot, reach, targetOf(floor, shot, mover, names, text))
  return { ...floor, people: { ...floor.people, [mover]: { x: tenths(x), z: tenths(z) } } }
}
