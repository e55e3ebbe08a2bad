import { aspectRatioById } from '@/common/geometry'
import { mapShots, type PlannedShot, type RoomPlan, type Storyboard } from '@/making/script'
import type { AutoStep } from '../deps'
import { factsOf, plannedShots } from '../facts'
import type { AutoVideoManifest } from '../records'
import { blockShots } from '../rooms/blocking'
import { planRooms, plansInWords } from '../rooms/plans'
import { drawSketches } from '../rooms/sketches'

/** The script with everybody's place in each of its shots; what the user has corrected stays corrected. */
function withBlocking(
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

/** Plans the places in metres, says who stands where in each shot, and draws it as grey models. */
export const rooms: AutoStep = {
  id: 'rooms',
  label: () => 'Räume werden geplant',
  async run(run, deps, ctl) {
    const { storyboard } = run
    const { isSimple, ratio } = factsOf(run)
    if (!storyboard || isSimple) return {}
    const { layouts, errors } = await planRooms({ ...run, storyboard }, deps, ctl)
    await ctl.keep({ layoutErrors: errors })
    if (Object.keys(layouts).length === 0) return {}
    // A square film shows only the middle of its clips.
    const shapes = [ratio, aspectRatioById(run.brief.ratioId) ?? ratio]
    await ctl.keep({
      storyboard: withBlocking(storyboard, layouts, plannedShots(run), {
        ratio: Math.min(...shapes.map(({ width, height }) => width / height)),
        overrides: run.layoutOverrides,
      }),
    })
    deps.tell({ phase: 'reference', message: plansInWords(layouts, storyboard.entities) })
    await drawSketches(layouts, deps.blockout, deps, ctl)
    return {}
  },
}
