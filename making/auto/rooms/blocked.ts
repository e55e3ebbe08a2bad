import { mapShots, type PlannedShot, type RoomPlan, type Storyboard } from '@/making/script'
import type { AutoVideoManifest } from '../records'
import { blockShots } from './blocking'

/** The script with everybody's place in each of its shots; what the user has corrected stays corrected. */
export function withBlocking(
  storyboard: Storyboard,
  layouts: Record<string, RoomPlan>,
  planned: readonly PlannedShot[],
  { ratio, overrides = {} }: { ratio: number; overrides?: AutoVideoManifest['layoutOverrides'] },
): Storyboard {
  const timed = mapShots(storyboard, (shot) => planned.find(({ id }) => id === shot.id) ?? shot)
  const blocked = blockShots({ storyboard: timed, ratio }, layouts)
  return mapShots({ ...storyboard, layouts }, ({ layout: _, ...shot }) => {
    const layout = blocked[shot.id]
    return layout ? { ...shot, layout: { ...layout, ...overrides[shot.id] } } : shot
  })
}
