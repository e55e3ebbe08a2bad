import { useMemo, useRef, useState } from 'react'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { ClipFactsContext, useProvidedClipFacts } from '../clip/clipFacts'
import { TimelineSearchBar } from '../search/SearchBar'
import { createStage, panelTracks, StageContext } from '../stage'
import { useTrimModeEnd } from '../track/TrimEdgeMark'
import { NO_FILTER, shownTracks } from '../trackFilter'
import '../timeline.css'
import { CompositionTabs } from './CompositionTabs'
import { DragOverlay } from './DragOverlay'
import { FileDropZone } from './FileDropZone'
import { HoverCard } from './HoverCard'
import { useTimelineKeys } from './keys'
import { NewTrackZones } from './NewTrackZones'
import { OpenOverlay } from './overlays'
import { PrecompBreadcrumbs } from './PrecompBreadcrumbs'
import { useSearchOpen } from './panelEvents'
import { TimelineBody } from './TimelineBody'
import { TrackListHeaderBar } from './TrackListHeader'
import { showRowOf, useNewInSight, useWheelAndZoom } from './viewport'

export interface TimelinePanelProps {
  /** Shows this composition in place of the active one. */
  compositionId?: string
  /** The source view of a stacked pair: its clips are dragged into the main timeline. */
  isPancakeSecondary?: boolean
  /** The open composition below such a view: it leaves all its room to the tracks. */
  isBelowSource?: boolean
}

export function TimelinePanel({
  compositionId,
  isPancakeSecondary = false,
  isBelowSource = false,
}: TimelinePanelProps) {
  const editor = useEditor()
  const stage = useMemo(
    () => createStage(editor, { compositionId, secondary: isPancakeSecondary }),
    [editor, compositionId, isPancakeSecondary],
  )
  const panel = useRef<HTMLDivElement>(null)
  const tracks = useEditorSelector((state) => panelTracks(state, compositionId))
  const shyMode = useEditorSelector((state) => state.shyMode)
  const [filter, setFilter] = useState(NO_FILTER)
  const rows = useMemo(() => shownTracks(tracks, filter, shyMode), [tracks, filter, shyMode])
  const facts = useProvidedClipFacts()
  const [searchOpen, setSearchOpen] = useSearchOpen()
  useTimelineKeys(stage)
  useTrimModeEnd(editor)
  useWheelAndZoom(panel, stage)
  useNewInSight(stage, rows)

  return (
    <StageContext value={stage}>
      <ClipFactsContext value={facts}>
        <div ref={panel} className="flex h-full min-h-0 flex-col bg-surface-1">
          {!isPancakeSecondary && <CompositionTabs />}
          {!isPancakeSecondary && <PrecompBreadcrumbs />}
          {!isPancakeSecondary && <TrackListHeaderBar tracks={tracks} filter={filter} onFilter={setFilter} />}
          {searchOpen && !isPancakeSecondary && (
            <TimelineSearchBar
              tracks={tracks}
              onClose={() => setSearchOpen(false)}
              onSelectResult={(clipId, startTime) => {
                editor.dispatch({ type: 'SELECT_CLIP', payload: clipId })
                editor.playhead.seek(startTime)
                showRowOf(stage, rows, clipId)
              }}
            />
          )}
          <FileDropZone>
            <TimelineBody rows={rows} tracks={tracks} />
          </FileDropZone>
          {!isPancakeSecondary && !isBelowSource && (
            <NewTrackZones onCreateTrack={stage.operations.onCreateTrack} />
          )}
          <DragOverlay />
          <HoverCard />
          <OpenOverlay />
        </div>
      </ClipFactsContext>
    </StageContext>
  )
}
