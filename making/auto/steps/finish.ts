import type { AutoStep } from '../deps'
import { enlargeClips } from '../finish/enlarge'
import { addFoley } from '../finish/foley'
import { syncLips } from '../finish/lips'
import { withCard } from '../room'

/** What clips need once they are made: mouths that follow their words, the size of the film, and sounds. */
export const finish: AutoStep = {
  id: 'finish',
  label: () => 'Clips werden fertiggestellt',
  async run(_, deps, ctl) {
    await withCard(deps, async () => {
      await syncLips(deps, ctl)
      await enlargeClips(deps, ctl)
      await addFoley(deps, ctl)
    })
    return {}
  },
}
