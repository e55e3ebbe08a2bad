import type { Depth, Entity, Faces, Scene, Side } from '../records'
import { placeIds } from '../storyboard/joins'
import { lastingChanges, stillTrueAfter } from '../words/lasting'

/** How the last scene at a place left it. */
interface PlaceMemory {
  sceneId: string
  sceneTitle: string
  present: string[]
  stage: { id: string; side: Side; faces: Faces; depth?: Depth }[]
  /** Of all scenes there. */
  changes: string[]
  lastFrame: string
}

export function placeMemoryByEnvironment(
  scenes: readonly Scene[],
  entities: readonly Entity[],
): Map<string, PlaceMemory> {
  const places = placeIds(entities)
  const memories = new Map<string, PlaceMemory>()
  for (const { id, title, environmentId, shots } of scenes) {
    if (!environmentId || shots.length === 0) continue
    const ids = shots.flatMap(({ entityIds, stage }) => [...entityIds, ...stage.map((entry) => entry.id)])
    const entries = shots.flatMap(({ stage }) => stage).filter((entry) => !places.has(entry.id))
    const made = shots.flatMap(({ changes }) => changes)
    const before = memories.get(environmentId)?.changes ?? []
    for (const other of memories.values()) other.changes = stillTrueAfter(other.changes, made)
    memories.set(environmentId, {
      sceneId: id,
      sceneTitle: title ?? '',
      present: [...new Set(ids)].filter((present) => !places.has(present)),
      stage: [
        ...new Map(
          entries.map(({ id: person, side, faces, depth }) => [
            person,
            { id: person, side, faces, ...(depth && { depth }) },
          ]),
        ).values(),
      ],
      changes: lastingChanges(before, made),
      lastFrame: shots.at(-1)!.continuity.lastFrameHint ?? '',
    })
  }
  return memories
}

export const SIDE_WORDS = { left: 'on the left', centre: 'in the centre', right: 'on the right' } as const
const DEPTH_WORDS = { near: 'in front', mid: '', far: 'at the back' } as const
export const FACING_WORDS = {
  left: 'facing left',
  right: 'facing right',
  camera: 'facing the camera',
  away: 'with their back to the camera',
} as const

/** The same in words, for whoever plans the next scene there. */
export function placeMemoryText(memory: PlaceMemory | null | undefined, entities: readonly Entity[]): string {
  if (!memory) return ''
  const { present, stage, changes, lastFrame } = memory
  const people = present.map((id) => {
    const at = stage.find((entry) => entry.id === id)
    const name = entities.find((entity) => entity.id === id)?.name ?? id
    const where = at ? [SIDE_WORDS[at.side], at.depth && DEPTH_WORDS[at.depth], FACING_WORDS[at.faces]] : []
    return [name, ...where].filter(Boolean).join(' ')
  })
  return [
    people.length > 0 && `${people.join(', ')} ${people.length > 1 ? 'were' : 'was'} there`,
    changes.length > 0 && `changed for good: ${changes.join('; ')}`,
    lastFrame && `the last picture showed: ${lastFrame}`,
  ]
    .filter(Boolean)
    .join('. ')
}
