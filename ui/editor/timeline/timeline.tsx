import { useEditorSelector } from '@/ui/editor/state'
import { TimelinePanel } from './panel/TimelinePanel'
import { LEAST_TIMELINE, SourceView } from './SourceView'
import { TimelineToolbar } from './toolbar/TimelineToolbar'

/** The editor's timeline area: toolbar, tracks, and the source view of a stacked pair above them. */
export function Timeline() {
  const ratio = useEditorSelector((state) => state.pancakeTimeline.splitRatio)
  const sourceId = useEditorSelector(({ pancakeTimeline, compositions, activeCompositionId }) => {
    const { enabled, secondaryCompositionId: id } = pancakeTimeline
    const isThere = id !== activeCompositionId && compositions.some((composition) => composition.id === id)
    return enabled && isThere ? id : null
  })
  return (
    <div className="flex h-full min-h-0 flex-col bg-surface-1 contain-strict">
      <TimelineToolbar />
      <div className="flex min-h-0 flex-1 flex-col">
        {sourceId && <SourceView key={sourceId} compositionId={sourceId} />}
        <div
          style={{
            flex: `${sourceId ? 1 - ratio : 1} 1 0`,
            minHeight: sourceId ? `min(${LEAST_TIMELINE}px, 70%)` : 0,
          }}
        >
          <TimelinePanel isBelowSource={sourceId !== null} />
        </div>
      </div>
    </div>
  )
}
