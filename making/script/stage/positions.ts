/*
 * Reads positions given in differing words into one small set of sides, depths and ways to face,
 * and puts them back into words. stagePosition is the way in for loose values; mirrored and the
 * phrases build on what it gives. placeAnchors joins the anchors of a place with positions that
 * are listed apart from them.
 */
import { isRecord } from '@/common/basics'
import type { Depth, Entity, Faces, SeenPosition, Side, Spot } from '../records'
import { SIDE_NAMES } from '../storyboard/places'

/** A position in whichever words it was given: of a person, a thing or an anchor. */
type AnyPosition = { side?: string; depth?: string; faces?: Faces }

interface StagePosition {
  side?: Side
  depth?: Depth
  faces?: Faces
}

const DEPTHS: Readonly<Record<string, Depth>> = {
  near: 'near',
  front: 'near',
  foreground: 'near',
  mid: 'mid',
  middle: 'mid',
  far: 'far',
  back: 'far',
  background: 'far',
}

/**
 * A way to face alone is not a position and gives null. Keys without a value are left out, not set
 * to undefined: { depth: 'foreground' } gives { depth: 'near' } and no side.
 */
export function stagePosition(value?: AnyPosition | null): StagePosition | null {
  const side = (SIDE_NAMES as Readonly<Record<string, Side>>)[value?.side ?? '']
  const depth = DEPTHS[value?.depth ?? '']
  if (!side && !depth) return null
  return { ...(side && { side }), ...(depth && { depth }), ...(value?.faces && { faces: value.faces }) }
}

/**
 * This table and the two below undo themselves, so a position that is mirrored twice is the first
 * one again.
 */
export const OTHER_SIDE = { left: 'right', right: 'left', centre: 'centre' } as const
const OTHER_DEPTH = { near: 'far', far: 'near', mid: 'mid' } as const
const OTHER_WAY = { left: 'right', right: 'left', camera: 'away', away: 'camera' } as const

/** What a camera on the opposite side sees. */
export function mirrored<T extends StagePosition>(position: T): T {
  const { side, depth, faces } = position
  return {
    ...position,
    ...(side && { side: OTHER_SIDE[side] }),
    ...(depth && { depth: OTHER_DEPTH[depth] }),
    ...(faces && { faces: OTHER_WAY[faces] }),
  }
}

/** Turned to the camera and near enough for a face to be read, as someone who speaks stands. */
export const facingCamera = <T extends StagePosition>(
  position: T,
): T & Pick<SeenPosition, 'faces' | 'depth'> => ({
  ...position,
  faces: 'camera',
  depth: position.depth && position.depth !== 'far' ? position.depth : 'mid',
})

const sideWords = (side: Side): string => (side === 'centre' ? 'in the centre' : `on the ${side}`)

const DEPTH_WORDS = { near: 'in the foreground', mid: 'in the middle distance', far: 'at the back' } as const

/**
 * Left and near read "on the left, in the foreground", and mirrored "on the right, at the back".
 * With one part unknown the other stands alone, without a comma.
 */
export function positionPhrase(value?: AnyPosition | null, { mirrored: fromBehind = false } = {}): string {
  const read = stagePosition(value)
  if (!read) return ''
  const { side, depth } = fromBehind ? mirrored(read) : read
  return [side && sideWords(side), depth && DEPTH_WORDS[depth]].filter(Boolean).join(', ')
}

type Anchor = string | { name?: string; label?: string; id?: string; position?: AnyPosition | null }

/**
 * An empty name counts as missing, so the label and then the id are tried.
 */
const anchorName = (anchor: Anchor): string =>
  (typeof anchor === 'string' ? anchor : anchor.name || anchor.label || anchor.id || '').trim()

export function anchorWithPosition(anchor: Anchor, options?: { mirrored?: boolean }): string {
  const phrase = typeof anchor === 'string' ? '' : positionPhrase(anchor.position, options)
  return phrase ? `${anchorName(anchor)} (${phrase})` : anchorName(anchor)
}

type PlaceWithAnchors = {
  anchors?: readonly Anchor[]
  anchorPositions?: readonly ({ name: string } & Spot)[] | Readonly<Record<string, AnyPosition>>
}

/** The fixed things of a place, with where they stand as far as it is known. */
export function placeAnchors(place?: PlaceWithAnchors | Entity | null) {
  const { anchors = [], anchorPositions = [] } = (place ?? {}) as PlaceWithAnchors
  // Positions come as a list of entries with names or as a record with names as keys; both become
  // pairs.
  const positions = Array.isArray(anchorPositions)
    ? anchorPositions.map((entry): [string, AnyPosition] => [entry.name, entry])
    : Object.entries(anchorPositions as Readonly<Record<string, AnyPosition>>)
  // Lower case lets "Fountain" and "fountain" meet. Of two entries that differ in case alone, the
  // later one stays.
  const known = new Map(positions.map(([name, entry]) => [name.toLowerCase(), { name, entry }]))
  const listed = anchors.map((anchor) => {
    const name = anchorName(anchor)
    // An anchor may hold its position in a field of its own or directly on itself, and what it
    // says comes before the separate list.
    const own = isRecord(anchor) ? stagePosition((anchor.position ?? anchor) as AnyPosition) : null
    return { name, position: own ?? stagePosition(known.get(name.toLowerCase())?.entry) }
  })
  // Done after all anchors are read, so two of the same name both find their position. What is
  // left belongs to no anchor and is added at the end.
  for (const { name } of listed) known.delete(name.toLowerCase())
  return [
    ...listed,
    ...[...known.values()].map(({ name, entry }) => ({ name, position: stagePosition(entry) })),
  ]
}
