import type { PlannedShot, RoomPlan, Shot, Storyboard } from '@/making/script'
import type { AutoVideoManifest } from '../records'
import { shotLayoutText } from './atShot'
import { blockShots } from './blocking'

/** The script with everybody's place in each of its shots; what the user has corrected stays corrected. */
export function withBlocking(
  storyboard: Storyboard,
  layouts: Record<string, RoomPlan>,
  planned: readonly PlannedShot[],
  overrides: AutoVideoManifest['layoutOverrides'] = {},
): Storyboard {
  const lines = new Map(
    storyboard.scenes.flatMap(({ narration }) => narration).map((line) => [line.id, line]),
  )
  const scenes = storyboard.scenes.map((scene) => ({
    ...scene,
    shots: scene.shots.map((shot) => planned.find(({ id }) => id === shot.id) ?? shot),
  }))
  const blocked = blockShots({ scenes, entities: storyboard.entities }, layouts, {
    speakerOf({ lineId }) {
      const line = lineId ? lines.get(lineId) : undefined
      return line && line.kind !== 'beat' && line.speaker !== 'narrator' ? line.speaker : null
    },
  })
  return {
    ...storyboard,
    layouts,
    scenes: storyboard.scenes.map((scene) => ({
      ...scene,
      shots: scene.shots.map(({ layout: _, ...shot }) => {
        const layout = blocked[shot.id]
        return layout ? { ...shot, layout: { ...layout, ...overrides[shot.id] } } : shot
      }),
    })),
  }
}

/** Distances between the people and things of a shot, for whoever makes its clip. */
export function layoutLineOf(
  { layout, entityIds }: Pick<Shot, 'layout' | 'entityIds'>,
  { layouts, entities }: Pick<Storyboard, 'layouts' | 'entities'>,
): string {
  const plan = layout && layouts?.[layout.placeId]
  if (!plan) return ''
  const entityOf = (id: string) => entities.find((entity) => entity.id === id)
  const people = entityIds.filter((id) => entityOf(id)?.kind === 'character')
  return shotLayoutText(plan, layout, people, (id) => entityOf(id)?.name ?? id)
}
