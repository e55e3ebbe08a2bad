import type { Shot, Storyboard } from '../records'
import { placeIdOf } from '../storyboard/joins'

/** A still that was kept of a shot; its own members stay as they are. */
export type PictureRecord = { base64?: string; framing?: string; size?: string } & Record<string, unknown>

interface PlaceEntry {
  visits: number
  lastShotId: string
  lastSceneId: string | null
  /** Who was in its last shot. */
  present: string[]
  /** The newest still of the place. */
  frame?: PictureRecord
}

/** Where every place and person of a series was last seen. */
export interface WorldState {
  places: Record<string, PlaceEntry>
  people: Record<string, { lastShotId: string; lastPlaceId: string | null; frame?: PictureRecord }>
}

export const emptyWorldState = (): WorldState => ({ places: {}, people: {} })

interface Recorded {
  shot: Pick<Shot, 'id' | 'entityIds'> & { sceneId?: string | null }
  storyboard: Pick<Storyboard, 'entities' | 'scenes'>
  frame?: PictureRecord | null
}

/** Remembers a finished clip; without a still of its own the last one stays. */
export function recordShotInWorld(world: WorldState, { shot, storyboard, frame }: Recorded): WorldState {
  const kindOf = (id: string) => storyboard.entities.find((entity) => entity.id === id)?.kind
  const placeId = placeIdOf(shot, storyboard)
  const present = shot.entityIds.filter((id) => kindOf(id) === 'character')
  const newest = (before?: PictureRecord) => {
    const still = frame ?? before
    return still ? { frame: still } : {}
  }
  if (placeId) {
    const before = world.places[placeId]
    world.places[placeId] = {
      visits: (before?.visits ?? 0) + 1,
      lastShotId: shot.id,
      lastSceneId: shot.sceneId || null,
      present,
      ...newest(before?.frame),
    }
  }
  for (const id of present)
    world.people[id] = { lastShotId: shot.id, lastPlaceId: placeId, ...newest(world.people[id]?.frame) }
  return world
}
