import { sum } from '@/common/basics'
import type { ImageEngine } from '@/common/generation'
import {
  allShots,
  type Entity,
  isClose,
  isWide,
  placeIdOf,
  type Shot,
  type Storyboard,
} from '@/making/script'
import { PACK_VIEWS, type PackView, TURNAROUND_FIGURES } from './views'

type Board = Pick<Storyboard, 'entities' | 'scenes'>

const TURNED = { camera: 'front', away: 'back', left: 'profile', right: 'profile' } as const

/** Which picture of somebody or something a shot calls for: it tells how its first person is turned, and where others look. */
export function viewOf(entity: Entity, shot: Shot, first?: Entity | null): PackView {
  const { id, kind } = entity
  if (kind === 'environment')
    return PACK_VIEWS.environment.find((view) => view === shot.viewpoint) ?? 'master'
  if (kind === 'object') return isClose(shot) ? 'detail' : 'master'
  if (entity.heads) return 'master'
  const { faces } = shot.continuity.sides?.[id] ?? shot.stage.find((one) => one.id === id) ?? {}
  const facing = faces && entity !== first ? TURNED[faces] : shot.facing
  if (facing === 'back') return 'bodyBack'
  if (isClose(shot) || shot.framing === 'medium') return facing === 'front' ? 'faceFront' : 'face34'
  return facing === 'profile' ? 'bodyProfile' : 'master'
}

/** Which pictures of everybody and everything the shots of a film call for. */
export function neededPackViews(storyboard: Board): Map<string, Set<PackView>> {
  const needed = new Map<string, Set<PackView>>()
  const byId = new Map(storyboard.entities.map((entity) => [entity.id, entity]))
  const add = (entity: Entity, view: PackView) => {
    const views = needed.get(entity.id) ?? new Set<PackView>(['master'])
    needed.set(entity.id, views.add(view))
    if (entity.kind === 'object' || TURNAROUND_FIGURES[view]) views.add('turnaround')
  }
  for (const shot of allShots(storyboard)) {
    const seen = shot.entityIds.flatMap((id) => byId.get(id) ?? [])
    const first = seen.find(({ kind }) => kind === 'character')
    for (const entity of seen) add(entity, viewOf(entity, shot, first))
    const place = byId.get(placeIdOf(shot, storyboard) ?? '')
    if (place) add(place, viewOf(place, shot))
    if (isWide(shot) || shot.facing === 'back')
      for (const person of seen) if (person.kind === 'character' && !person.heads) add(person, 'bodyFront')
  }
  return needed
}

/** How many pictures that makes: one of each as a sheet, or by an engine that looks at no others. */
export const countPackImages = (
  storyboard: Board,
  { engine, isSheet }: { engine: Pick<ImageEngine, 'refImages'>; isSheet: boolean },
): number =>
  sum([...neededPackViews(storyboard).values()].map(({ size }) => (engine.refImages && !isSheet ? size : 1)))
