import { stoppable } from '@/making/model'
import { updateDetails } from '../chronicle/details'
import { addEpisode } from '../chronicle/series'
import type { AutoStep } from '../deps'
import { unmadeShots } from '../facts'
import { forgetChosen } from '../held'

/** Writes down what later films have to know; the film itself stands in the project by now. */
export const chronicle: AutoStep = {
  id: 'chronicle',
  label: () => 'Für die nächste Folge wird mitgeschrieben',
  async run(run, deps, ctl) {
    const transport = deps.qwen ? stoppable(deps.qwen, ctl.signal) : null
    const untold = await updateDetails(run, transport, deps, ctl)
    const more = await addEpisode(run, transport, deps, ctl)
    // Clips that are missing are made by the next attempt.
    const phase = unmadeShots(run, await deps.projectState()).length === 0 ? 'done' : run.phase
    if (phase === 'done') forgetChosen(run.brief.prompt)
    return { phase, warnings: [...(run.warnings ?? []), ...untold, ...more] }
  },
}
