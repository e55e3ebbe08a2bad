import type { AutoExposure } from '@/common/colour'
import { compositionWith, keepFound, quotedClip } from '@/common/editing'
import { mediumOf, type TimelineClip } from '@/common/project'
import { sourceStretchOf } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { workOn } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'

export const faceWork = ({ id }: TimelineClip) => `faceLight|${id}`

/** Finds out how bright the faces of a clip are, and keeps them so. */
export async function measureFaces(clip: TimelineClip, film = currentProject.get()!) {
  const project = compositionWith(film, clip.id)
  const stretch = sourceStretchOf(clip, mediumOf(clip, project.state().media))
  if (!stretch) return globalToast.error('Die Datei dieses Clips liegt nicht auf diesem Computer.')
  try {
    const faces = await workOn(faceWork(clip), (options) => desktop().motion.faceLight(stretch, options))
    if (!faces) return
    keepFound(project, clip, 'autoExposure', 'Automatische Belichtung', ({ props }, placed) => ({
      ...(props?.autoExposure as AutoExposure | undefined),
      enabled: true,
      faces: faces.map(([time, light]) => [placed(time), light]),
    }))
  } catch (error) {
    console.warn('[AutoExposure] No light of faces:', error)
    // The clip may not be the one that is looked at any more.
    globalToast.error(`Automatische Belichtung von ${quotedClip(clip)}: ${(error as Error).message}`)
  }
}
