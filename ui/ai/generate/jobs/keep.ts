import type { OpenProject } from '@/common/editing'
import type { MediaKind } from '@/common/project'
import { addAIResultToMediaLibrary } from '@/making/generation'
import { applyActionsToProjectOnDisk } from '@/making/world/projects'
import type { Order } from './orders'

/** Something made that lies in a project's media. */
export interface MadeMedium {
  mediaId: string
  url: string
  type: MediaKind
  title: string
  /** Somebody speaks in it. */
  isHeard?: boolean
}

/** Takes a result into the media of the project that ordered it, whether an editor has that open or not. */
export async function keepIn(
  { projectPath, projectId = null }: Pick<Order, 'projectPath' | 'projectId'>,
  address: string,
  type: MediaKind,
  title: string,
  spokenBy?: string,
): Promise<MadeMedium> {
  let written: Promise<unknown> = Promise.resolve()
  const apply: OpenProject['apply'] = (actions, options) => {
    written = applyActionsToProjectOnDisk({ projectPath, projectId, actions, ...options })
  }
  const project = { path: projectPath, id: projectId, apply }
  const { mediaId, url } = await addAIResultToMediaLibrary(project, address, type, title, undefined, {
    spokenBy,
  })
  await written
  // What found no room on the disk is played from the memory.
  if (address.startsWith('blob:') && url !== address) URL.revokeObjectURL(address)
  return { mediaId, url: url ?? address, type, title }
}
