import { compositionWith, keepFound, quotedClip } from '@/common/editing'
import { type AutoReframe, mediumOf, type QualitySettings, type TimelineClip } from '@/common/project'
import { sourceStretchOf } from '@/common/timeline'
import { desktop } from '@/host/bridge'
import { currentProject } from '@/making/world/projects'
import { workOn } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'

export type FocusPoint = NonNullable<AutoReframe['focusPoint']>
type Sought = Exclude<FocusPoint, 'center'>

export const withReframe = (
  quality: QualitySettings | undefined,
  values: Partial<AutoReframe>,
): QualitySettings => ({
  ...quality,
  autoReframe: { ...quality?.autoReframe, enabled: true, ...values },
})

export const searchFor = (focusPoint: FocusPoint, { id }: TimelineClip) => `${focusPoint}|${id}`

/** Finds what a clip's new format is cut out around. */
export async function findFocus(clip: TimelineClip, focusPoint: Sought, film = currentProject.get()!) {
  const project = compositionWith(film, clip.id)
  const stretch = sourceStretchOf(clip, mediumOf(clip, project.state().media))
  if (!stretch) return globalToast.error('Die Datei dieses Clips liegt nicht auf diesem Computer.')
  try {
    const focusPath = await workOn(searchFor(focusPoint, clip), (options) =>
      desktop().motion.focus({ ...stretch, on: focusPoint }, options),
    )
    if (!focusPath) return
    keepFound(project, clip, 'quality', 'Auto-Reframe', ({ props }, placed) => {
      const quality = props?.quality as QualitySettings | undefined
      // Somebody has taken it back meanwhile.
      if (!quality?.autoReframe?.enabled) return quality
      const path = focusPath.map((point) => ({ ...point, time: placed(point.time) }))
      return withReframe(quality, { focusPoint, focusPath: path })
    })
  } catch (error) {
    console.warn('[AutoReframe] Nothing to look at found:', error)
    globalToast.error(`Auto-Reframe von ${quotedClip(clip)}: ${(error as Error).message}`)
  }
}
