import { allShots } from '@/making/script'
import { factsOf } from '../facts'
import { createDefaultFs, saveManifest } from '../manifest'
import type { AutoVideoManifest } from '../records'
import { AUTO_STEPS } from '../steps'

/** What follows from the engine; each of these steps leaves alone what it finds made. */
const FOLLOWS = AUTO_STEPS.map(({ id }) => id)
  .slice(AUTO_STEPS.findIndex(({ id }) => id === 'voices'))
  .filter((id) => !id.startsWith('ask-'))

/** A run as another engine goes on with it: everything that is made stays, and only the rest is made by that one. */
function withOtherEngine(run: AutoVideoManifest, engineId: string): AutoVideoManifest {
  const { steps, assets, brief } = run
  const isRecorded = Object.keys(assets.lines).length > 0 && !factsOf(run).speechInClip
  const hasClips = run.storyboard !== null && allShots(run.storyboard).some(({ id }) => assets.shots[id])
  return {
    ...run,
    engineId,
    // Whom the recordings belong to doesn't speak once more in the new clips.
    brief: { ...brief, engineId, ...(isRecorded && { speechSource: 'recorded' }) },
    failures: [],
    // It was as long as the film was then.
    music: undefined,
    // Other words would need other clips.
    ...(hasClips && { isFitted: true }),
    // Nobody has agreed to what this engine costs.
    costApproved: false,
    steps: { done: (steps?.done ?? []).filter((id) => !FOLLOWS.includes(id)), approvedUsd: 0 },
  }
}

/** Gives a run that has stopped to another engine, whenever it goes on. */
export async function changeEngine(
  run: AutoVideoManifest,
  engineId: string,
  projectPath: string | null,
): Promise<AutoVideoManifest> {
  const changed = withOtherEngine(run, engineId)
  await saveManifest(createDefaultFs(), projectPath, changed)
  return changed
}
