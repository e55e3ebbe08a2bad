import { aspectRatioById } from '@/common/geometry'
import type { AutoStep } from '../deps'
import { factsOf, plannedShots } from '../facts'
import { withBlocking } from '../rooms/blocked'
import { planRooms, plansInWords } from '../rooms/plans'
import { drawSketches } from '../rooms/sketches'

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
