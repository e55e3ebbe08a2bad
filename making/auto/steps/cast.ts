/*
 * Asks for a census of the people and items in a reference film's story and hands it back as a
 * change to the run. It has nothing to do without a story, once a storyboard or census exists, or
 * for a simple run. A failed census costs only a notice and the run goes on without it, whereas a
 * stop is passed on.
 */
import { messageOf } from '@/common/basics'
import { censusReferenceCast } from '../census'
import type { AutoStep } from '../deps'
import { factsOf } from '../facts'
import { askJsonWith, runTransport } from '../transport'

const namesOf = (list: readonly { name: string }[]) => list.map(({ name }) => name).join(', ')

/** Finds out who and what of a reference film the new one needs. */
export const cast: AutoStep = {
  id: 'cast',
  label: () => 'Besetzung der Vorlage wird gelesen',
  async run(run, deps, ctl) {
    const { referenceStyle, brief, referenceItems = [], worldContext } = run
    const story = referenceStyle?.story
    if (!story || run.storyboard || run.census || factsOf(run).isSimple) return {}
    const note = (message: string) => deps.tell({ phase: 'reference', message })
    deps.tell({ phase: 'script', status: 'running', done: 0, total: 1, stage: 'research' })
    try {
      const census = await censusReferenceCast({
        story,
        sourcePath: brief.reference?.sourcePath,
        extractFrameAt: deps.extractFrameAt,
        ask: deps.vision?.ask,
        askJson: askJsonWith(runTransport(deps, ctl)),
        worldCtx: worldContext as object,
        items: referenceItems,
        throwIfCancelled: ctl.throwIfStopped,
        onNotice: note,
      })
      ctl.throwIfStopped()
      const { people, items } = census
      // Items whose sheet is false are left out of the message only; the result below still
      // carries them.
      const things =
        items.length > 0 ? `; Gegenstände: ${namesOf(items.filter(({ sheet }) => sheet !== false))}` : ''
      if (people.length > 0) note(`Wichtig in der Vorlage: ${namesOf(people)}${things}.`)
      // An empty list is not returned, so it can't replace the reference items that the run
      // already has.
      return { census, ...(items.length > 0 && { referenceItems: items }) }
    } catch (error) {
      // A stop thrown inside the try lands here too; without this check it would be told as a
      // failed census.
      ctl.throwIfStopped()
      note(`Besetzung der Vorlage nicht gezählt: ${messageOf(error)}`)
      return {}
    }
  },
}
