import { applyActionsToProjectOnDisk, readFilm } from '@/making/world/projects'
import { importMaterial } from './material'
import { listed } from './project'
import type { Narration } from './types'

/** Brings a voice into its project before anything is planned with it; answers where it lies there. */
export async function keepVoice(projectPath: string, narration: Narration): Promise<string | null> {
  const state = await readFilm(projectPath)
  const { actions, narration: voice } = await importMaterial([], { narration }, { projectPath, state })
  if (actions.length > 0)
    await applyActionsToProjectOnDisk({
      projectPath,
      actions: (now) => listed(now, actions),
      by: 'run',
      label: 'Sprecher',
    })
  return voice?.path ?? null
}
