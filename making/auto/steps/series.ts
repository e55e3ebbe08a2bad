import type { AutoStep } from '../deps'
import { chooseSeries } from '../setup/series'

/** Finds the story that the film goes on with. */
export const series: AutoStep = {
  id: 'series',
  label: () => 'Serie wird gesucht',
  // What a written script tells is settled.
  run: async (run, deps) => (run.storyboard ? {} : chooseSeries(run, deps)),
}
