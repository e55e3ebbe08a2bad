import type { AutoStep } from '../deps'
import { factsOf, plannedShots } from '../facts'
import { drawSketches, planRooms, plansInWords, withBlocking } from '../rooms'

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
    await ctl.keep({
      storyboard: withBlocking(storyboard, layouts, plannedShots(run), {
        ratio: ratio.width / ratio.height,
        overrides: run.layoutOverrides,
      }),
    })
    deps.tell({ phase: 'reference', message: plansInWords(layouts, storyboard.entities) })
    await drawSketches(layouts, deps.blockout, deps, ctl)
    return {}
  },
}
