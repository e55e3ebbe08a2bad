import { useEditorSelector } from '@/ui/editor/state'
import { TimelinePanel } from './panel/TimelinePanel'
import { TimelineToolbar } from './toolbar/TimelineToolbar'

/** The editor's timeline area: toolbar, tracks, and the source view of a stacked pair above them. */
export function Timeline() {
  const { enabled, secondaryCompositionId, splitRatio } = useEditorSelector((state) => state.pancakeTimeline)
  const sourceId = enabled ? secondaryCompositionId : null
  return (
    <div className="flex h-full min-h-0 flex-col bg-surface-1 contain-strict">
      <TimelineToolbar />
      {sourceId && (
        <div style={{ flex: `${splitRatio} 1 0` }} className="min-h-0 border-b-2 border-accent/40">
          <TimelinePanel key={sourceId} compositionId={sourceId} isPancakeSecondary />
        </div>
      )}
      <div style={{ flex: `${sourceId ? 1 - splitRatio : 1} 1 0` }} className="min-h-0">
        <TimelinePanel />
      </div>
    </div>
  )
}
