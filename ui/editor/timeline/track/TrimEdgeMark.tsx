import { useEffect } from 'react'
import { clipEnd, findClip, type TimelineTrack } from '@/common/project'
import { type EditorContextValue, useEditorSelector } from '@/ui/editor/state'

/** Trimming by keys ends with its clip, whatever took that away. */
export function useTrimModeEnd({ dispatch }: EditorContextValue) {
  const isGone = useEditorSelector(
    ({ trimMode, tracks }) => trimMode.active && !findClip(tracks, trimMode.clipId),
  )
  useEffect(() => {
    if (isGone) dispatch({ type: 'EXIT_TRIM_MODE' })
  }, [isGone, dispatch])
}

/** The edge that J and L move, and how to leave that. */
export function TrimEdgeMark({ track, pxPerSec }: { track: TimelineTrack; pxPerSec: number }) {
  const { active, clipId, edge } = useEditorSelector((state) => state.trimMode)
  const clip = active ? track.clips.find(({ id }) => id === clipId) : undefined
  if (!clip) return null
  return (
    <div
      role="status"
      style={{ left: (edge === 'end' ? clipEnd(clip) : clip.start) * pxPerSec - 2 }}
      className="pointer-events-none absolute inset-y-0 z-[25] w-1 bg-warning"
    >
      <span className="absolute bottom-1 left-2 rounded bg-surface-3 px-1.5 text-[11px] whitespace-nowrap text-warning shadow-lg">
        J und L trimmen diese Kante · Esc beendet
      </span>
    </div>
  )
}
