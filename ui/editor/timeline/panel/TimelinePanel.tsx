import '../timeline.css'
import { useEffect, useMemo, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { clipIdsFrom, findClip, type TrackType } from '@/common/project'
import { formatTimecode } from '@/common/time'
import { useEditor, useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import { ClipFactsContext, useProvidedClipFacts } from '../clip/clipFacts'
import { TimelineSearchBar } from '../search/SearchBar'
import { createStage, panelTracks, StageContext, useStage } from '../stage'
import { useTrimModeEnd } from '../track/TrimEdgeMark'
import { NO_FILTER, shownTracks } from '../trackFilter'
import { CompositionTabs } from './CompositionTabs'
import { DragOverlay } from './DragOverlay'
import { FileDropZone } from './FileDropZone'
import { useTimelineKeys } from './keys'
import { NewTrackZones } from './NewTrackZones'
import { OpenOverlay } from './overlays'
import { PrecompBreadcrumbs } from './PrecompBreadcrumbs'
import { TimelineBody } from './TimelineBody'
import { TrackListHeaderBar } from './TrackListHeader'
import { showRowOf, useNewInSight, useWheelAndZoom } from './viewport'

function HoverCard() {
  const hover = useStoreSelector(useStage().hover)
  const fps = useEditorSelector((state) => state.fps)
  if (!hover) return null
  return createPortal(
    <div
      style={{ left: hover.x + 12, top: hover.y - 60 }}
      className="pointer-events-none fixed z-50 rounded bg-surface-3 px-2 py-1 font-mono text-[11px] shadow-lg"
    >
      {formatTimecode(hover.time, fps)}
    </div>,
    document.body,
  )
}

const TOGGLE_SEARCH = 'zq:toggle-timeline-search'

/** The search bar opens and closes by the editor's command. */
function useSearchOpen(): [open: boolean, setOpen: (open: boolean) => void] {
  const [open, setOpen] = useState(false)
  useEffect(() => {
    const toggle = () => setOpen((current) => !current)
    window.addEventListener(TOGGLE_SEARCH, toggle)
    return () => window.removeEventListener(TOGGLE_SEARCH, toggle)
  }, [])
  return [open, setOpen]
}

interface TimelinePanelProps {
  /** Shows this composition in place of the active one. */
  compositionId?: string
  /** The source view of a stacked pair: its clips are dragged into the main timeline. */
  isPancakeSecondary?: boolean
  /** The open composition below such a view: it leaves all its room to the tracks. */
  isBelowSource?: boolean
}

export function TimelinePanel(props: TimelinePanelProps) {
  const { compositionId, isPancakeSecondary = false, isBelowSource = false } = props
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
  const chosen = useEditorSelector((state) => state.selectedClipId)
  const last = useRef(tracks)
  const see = (clipId: string) => findClip(rows, clipId) || setFilter(NO_FILTER)
  useEffect(() => {
    if (chosen && !findClip(last.current, chosen)) see(chosen)
    last.current = tracks
  })
  /** Who asks for a track sees it, as a clip that is looked for or new, whatever the list is filtered by. */
  const onCreateTrack = (type: TrackType, dropped?: DataTransfer) => {
    setFilter(({ types }) => (types.has(type) ? { ...NO_FILTER, types } : NO_FILTER))
    stage.operations.onCreateTrack(type, dropped)
  }

  return (
    <StageContext value={stage}>
      <ClipFactsContext value={facts}>
        <div
          ref={panel}
          className="flex h-full min-h-0 flex-col bg-surface-1"
          // From now on the keys mean what was dropped, and no longer the card that it came from.
          onDropCapture={() => document.querySelector<HTMLElement>(':focus')?.blur()}
        >
          {!isPancakeSecondary && <CompositionTabs />}
          {!isPancakeSecondary && <PrecompBreadcrumbs />}
          {!isPancakeSecondary && (
            <TrackListHeaderBar {...{ tracks, filter }} onFilter={setFilter} onAddTrack={onCreateTrack} />
          )}
          {searchOpen && !isPancakeSecondary && (
            <TimelineSearchBar
              tracks={tracks}
              onClose={() => setSearchOpen(false)}
              onSelectResult={(clipId, startTime) => {
                if (!clipIdsFrom(editor.getState()).includes(clipId))
                  editor.dispatch({ type: 'TOGGLE_SHY_MODE' })
                editor.dispatch({ type: 'SELECT_CLIP', payload: clipId })
                editor.playhead.seek(startTime)
                see(clipId)
                showRowOf(stage, rows, clipId)
              }}
            />
          )}
          <FileDropZone>
            <TimelineBody rows={rows} tracks={tracks} />
          </FileDropZone>
          {!isPancakeSecondary && !isBelowSource && <NewTrackZones onCreateTrack={onCreateTrack} />}
          <DragOverlay />
          <HoverCard />
          <OpenOverlay />
        </div>
      </ClipFactsContext>
    </StageContext>
  )
}
