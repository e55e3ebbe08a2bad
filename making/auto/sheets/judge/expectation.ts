import { type Entity, type Shot, type Storyboard, stagePosition } from '@/making/script'
import { firstWords } from '../references'
import type { PackKey } from '../views'

interface Looking {
  name: string
  look: string
}

/** What a picture has to show. */
export interface JudgeExpectation {
  /** Exactly so many. */
  people?: number
  /** False where letters are no fault. */
  noText?: boolean
  /** A thing that must be seen. */
  product?: string
  /** A photo of it, as base64. */
  photo?: string
  placed?: readonly (Looking & { side: 'left' | 'right' })[]
  objects?: readonly Looking[]
}

const LOOK_WORDS = 10
const MOST_PLACED = 3
const MOST_OBJECTS = 4

const lookOf = ({ name, descriptor }: Entity): Looking => ({ name, look: firstWords(descriptor, LOOK_WORDS) })

/** Who stands on which side of a shot, and which things are in it. */
function shotPlacementExpectation(
  { entityIds, continuity, stage }: Shot,
  { entities }: Pick<Storyboard, 'entities'>,
): Required<Pick<JudgeExpectation, 'placed' | 'objects'>> {
  const seen = entityIds.flatMap((id) => entities.find((entity) => entity.id === id) ?? [])
  const placed = seen.flatMap((entity) => {
    const at = continuity.sides?.[entity.id] ?? stage.find(({ id }) => id === entity.id)
    const side = entity.kind === 'character' ? stagePosition(at)?.side : undefined
    return side === 'left' || side === 'right' ? [{ ...lookOf(entity), side }] : []
  })
  const objects = seen.filter(({ kind }) => kind === 'object').map(lookOf)
  return { placed: placed.slice(0, MOST_PLACED), objects: objects.slice(0, MOST_OBJECTS) }
}

/** Several figures in one picture are what sheets and turnarounds are for. */
const NOT_COUNTED: readonly PackKey[] = ['turnaround', 'sheet']

/** Of one view of a sheet; null for what is not looked at. */
export function viewExpectation(
  { kind, name, animal }: Entity,
  view: PackKey,
  photo?: string,
): JudgeExpectation | null {
  if (kind === 'character')
    return NOT_COUNTED.includes(view) ? null : { people: animal ? undefined : 1, noText: true }
  if (kind === 'environment') return { people: 0, noText: true }
  return { people: 0, product: name, photo, noText: true }
}

/** Of the picture that a shot begins with. */
export function shotExpectation(
  shot: Shot,
  storyboard: Pick<Storyboard, 'entities'>,
  photoOf: (entityId: string) => string | undefined,
): JudgeExpectation {
  const seen = shot.entityIds.flatMap((id) => storyboard.entities.find((entity) => entity.id === id) ?? [])
  const thing = seen.find(({ kind }) => kind === 'object')
  return {
    // Whoever counts people may take a hare in trousers for one, or not.
    people: seen.some(({ animal }) => animal)
      ? undefined
      : seen.filter(({ kind }) => kind === 'character').length,
    ...(thing && { product: thing.name, photo: photoOf(thing.id) }),
    ...shotPlacementExpectation(shot, storyboard),
    noText: true,
  }
}
