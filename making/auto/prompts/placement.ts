import {
  anchorWithPosition,
  type Entity,
  type Faces,
  placeAnchors,
  positionPhrase,
  type SeenPosition,
  type Shot,
  type Side,
} from '@/making/script'
import type { Seen } from './seen'
import { joinPresent } from './words'

const SIDE_PHRASES: Readonly<Record<Side, string>> = {
  left: 'on the left',
  right: 'on the right',
  centre: 'in the centre',
}
const FACES_PHRASES: Readonly<Record<Faces, string>> = {
  left: 'facing left',
  right: 'facing right',
  camera: 'facing the camera',
  away: 'with their back to the camera, face not visible',
}
export const NEAR_PHRASE = 'close to the camera, large in the frame'
const DEPTH_PHRASES: Readonly<Record<SeenPosition['depth'], string>> = {
  near: NEAR_PHRASE,
  mid: '',
  far: 'far from the camera, small in the frame',
}
/** Of the first, the second and the third, when nothing else is known. */
const PLACEMENT_SLOTS = [SIDE_PHRASES.left, SIDE_PHRASES.right, SIDE_PHRASES.centre]

export function stagePositionOf({ continuity, stage }: Shot, id: string): SeenPosition | null {
  const at = continuity.sides?.[id]
  return at?.side ? at : (stage.find((entry) => entry.id === id && entry.side) ?? null)
}

/** Where one person or thing stands; plain as a part of a told sentence. */
export function placementPhrase({ kind, name }: Entity, position: SeenPosition, isPlain = false): string {
  const side = SIDE_PHRASES[position.side] ?? SIDE_PHRASES.centre
  const depth = DEPTH_PHRASES[position.depth]
  if (kind !== 'character') return joinPresent([`${name}${isPlain ? ' sits' : ''} ${side}`, depth])
  const how = joinPresent([FACES_PHRASES[position.faces], depth])
  return isPlain ? joinPresent([`${name} stands ${side}`, how], ' ') : joinPresent([`${name} ${side}`, how])
}

/** Those whose place in the picture is told; things with a place in the room are told with the room. */
export const placedSubjects = (subjects: readonly Entity[]): Entity[] =>
  subjects.filter(({ kind, position }) => kind !== 'object' || !positionPhrase(position))

export function placementLine(
  { subjects, shot }: Pick<Seen, 'subjects' | 'shot'>,
  label = 'PLACEMENT',
): string {
  const placed = placedSubjects(subjects)
    .slice(0, PLACEMENT_SLOTS.length)
    .map((entity, index) => {
      const position = stagePositionOf(shot, entity.id)
      const slot = `${entity.name} ${PLACEMENT_SLOTS[index]}`
      return { isKnown: position !== null, text: position ? placementPhrase(entity, position) : slot }
    })
  const isKnown = placed.some((one) => one.isKnown)
  if (!isKnown && placed.length < 2) return ''
  return `${label}: ${placed.map(({ text }) => text).join(isKnown ? '; ' : ', ')}.`
}

const plainName = (text: string) => text.replace(/[_-]+/g, ' ').trim()
const sameName = (a: string, b: string) => plainName(a).toLowerCase() === plainName(b).toLowerCase()
const isMirrored = ({ viewpoint }: Shot) => viewpoint === 'opposite'

/** What the subject of a shot is at. */
export function shotPositionPhrase({ shot, byId, place }: Pick<Seen, 'shot' | 'byId' | 'place'>): string {
  const text = shot.position.trim()
  if (!text) return ''
  const mirrored = isMirrored(shot)
  const entity = byId.get(text)
  if (entity) return anchorWithPosition(entity, { mirrored })
  const anchor = placeAnchors(place).find(({ name }) => sameName(name, text))
  if (anchor) return anchorWithPosition(anchor, { mirrored })
  return text.includes(' ') ? text : plainName(text)
}

/** The things and the fixed marks of a place, as this camera sees them. */
export function whereThingsStand({ shot, byId, place }: Pick<Seen, 'shot' | 'byId' | 'place'>): string[] {
  const mirrored = isMirrored(shot)
  const items = shot.entityIds.flatMap((id) => {
    const entity = byId.get(id)
    const where = entity?.kind === 'object' ? positionPhrase(entity.position, { mirrored }) : ''
    return where ? [`${entity!.name} ${where}`] : []
  })
  for (const { name, position } of placeAnchors(place)) {
    const where = positionPhrase(position, { mirrored })
    if (name && where && !items.some((item) => item.startsWith(`${name} `))) items.push(`${name} ${where}`)
  }
  return items
}
