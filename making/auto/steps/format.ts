import type { AutoStep } from '../deps'
import { shapeOf } from '../shape'

/** Whoever gives the project another format while the price waits wants the film in that. */
export const format: AutoStep = {
  id: 'format',
  label: () => 'Format wird geprüft',
  async run({ brief, storyboard, projectRatioId }, { projectState }) {
    const { ratioId } = shapeOf(await projectState())
    if (!storyboard || !ratioId || !projectRatioId || ratioId === projectRatioId) return {}
    return {
      brief: { ...brief, ratioId },
      storyboard: { ...storyboard, brief: { ...storyboard.brief, ratioId } },
    }
  },
}
