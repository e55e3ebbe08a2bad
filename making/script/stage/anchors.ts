/*
 * Turns the anchors of a scene's place into points on its floor, where x runs from left to right
 * with 0 in the centre and z grows with the distance from the camera. An anchor gets its point
 * from a known position, else from the words of its own text, else from a row at z 9. Objects with
 * a position that a shot shows come last, unless a point already has their name.
 */
import { tenths } from '@/common/basics'
import type { Entity, FloorPoint, Scene, Spot } from '../records'
import { wholeWords } from '../words/values'
import { placeAnchors } from './positions'

export type AnchorPoint = { name: string } & FloorPoint

const ANCHOR_X = { left: -3.5, centre: 0, right: 3.5 } as const
const ANCHOR_Z = { front: 2, middle: 6, back: 10.5 } as const
const SOMEWHERE_Z = 7

const pointOf = ({ side, depth }: Spot): FloorPoint => ({
  x: side ? ANCHOR_X[side] : 0,
  z: depth ? ANCHOR_Z[depth] : SOMEWHERE_Z,
})

const WHERE =
  /\s+(?:on|at|in|to)\s+the\s+(?:far\s+)?(?:left|right|back|front|centre|center|middle)(?!\p{L}).*$/iu

/**
 * "The fountain at the back of the yard" loses everything from "at the back" on, then its article,
 * and gives "fountain".
 */
const shortName = (anchor: string): string =>
  anchor
    .replace(WHERE, '')
    .replace(/^(?:an?|the)\s+/i, '')
    .trim()

// Later ones win.
const X_WORDS: readonly (readonly [RegExp, number])[] = [
  [wholeWords(['left']), ANCHOR_X.left],
  [wholeWords(['right']), ANCHOR_X.right],
  [wholeWords(['centre', 'center', 'middle']), ANCHOR_X.centre],
]
const AT_THE_BACK = wholeWords(['back', 'far end', 'rear', 'throne', 'altar', 'dais', 'stage'])
const IN_FRONT = wholeWords(['front', 'near'])
const WAY_IN = wholeWords(['door', 'gate', 'entrance'])
const ON_THE_WALL = wholeWords(['window', 'wall'])

/** Where the words of an anchor put it; null when they say nothing of it. */
function pointFromWords(text: string): FloorPoint | null {
  const x = X_WORDS.findLast(([words]) => words.test(text))?.[1]
  let z: number | undefined
  // The first kind that fits decides, so a "front door" is a way in and stands at 11.5, behind
  // everything else; with a side, as in "door on the left", it stands at the front.
  if (WAY_IN.test(text)) z = x === undefined ? 11.5 : ANCHOR_Z.front
  else if (IN_FRONT.test(text)) z = ANCHOR_Z.front
  else if (AT_THE_BACK.test(text)) z = ANCHOR_Z.back
  else if (ON_THE_WALL.test(text)) z = 11
  return x === undefined && z === undefined ? null : { x: x ?? 0, z: z ?? SOMEWHERE_Z }
}

/** The fixed things of a scene's place on its floor. */
export function anchorPoints(scene: Scene, entities: ReadonlyMap<string, Entity>): AnchorPoint[] {
  const place = entities.get(scene.environmentId ?? '')
  const spots = place?.anchorPositions ?? []
  const found = placeAnchors(place).map(({ name: text }) => {
    const full = text.toLowerCase()
    const short = shortName(full)
    const spot = spots.find(({ name }) => {
      const known = name.toLowerCase()
      // Every string contains the empty one, so without this check an anchor with nothing left of
      // its name would take the first spot.
      return full.includes(known) || (short !== '' && known.includes(short))
    })
    return { name: shortName(text) || text, at: spot ? pointOf(spot) : pointFromWords(text) }
  })
  // Those of which nothing is known stand in a row.
  const step = 8 / found.filter(({ at }) => !at).length
  // Each unknown anchor gets the middle of its share of 8 m: two of them give a step of 4, and so
  // x = -2 and x = 2.
  let row = 0.5
  const points = found.map(
    ({ name, at }): AnchorPoint => ({ name, ...(at ?? { x: tenths(-4 + step * row++), z: 9 }) }),
  )
  const shown = new Set(scene.shots.flatMap(({ entityIds }) => entityIds))
  for (const { id, kind, name, position } of entities.values()) {
    const isKnown = points.some((point) => point.name.toLowerCase() === name.toLowerCase())
    if (kind === 'object' && position && shown.has(id) && !isKnown)
      points.push({ name, ...pointOf(position) })
  }
  return points
}
