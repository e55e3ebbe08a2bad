import { createContext } from 'react'
import { editTime } from '@/common/editing'
import type { EditorState, MediaItem, TimelineClip, TimelineTrack } from '@/common/project'
import { createStore, type Store } from '@/common/store'
import type { EditorContextValue } from '@/ui/editor/state'
import { useNeeded } from '@/ui/shell/kit'
import { HEADER_WIDTH } from './geometry'
import { type DragView, NO_DRAG_VIEW } from './gestures/drag'
import { type TimelineOperations, timelineOperations } from './operations'

export interface ClipHover {
  clipId: string
  /** Timeline seconds under the pointer. */
  time: number
  x: number
  y: number
}

/** The one menu or dialog that is open over the tracks. */
export type Overlay =
  | { kind: 'clipMenu'; clipId: string; x: number; y: number }
  | { kind: 'preCompose' }
  | { kind: 'wiggler'; clipId: string }
  | { kind: 'sequenceLayers' }
  | { kind: 'timeStretch'; clipId: string }
  | { kind: 'replaceSource'; clipId: string }
  | { kind: 'notes'; clipId: string }

interface StageOptions {
  compositionId?: string
  /** A source view whose clips are dragged into the main timeline. */
  secondary?: boolean
}

/** What one timeline panel shares with its rows, clips and gestures. Lives as long as the panel. */
export interface Stage extends Required<Pick<StageOptions, 'secondary'>> {
  compositionId: string | undefined
  editor: EditorContextValue
  operations: TimelineOperations
  /** The scroll area; null while the panel is not on screen. */
  area: HTMLElement | null
  /** The pointer holds the playhead, so the panel must not scroll after it. */
  isScrubbing: boolean
  dragView: Store<DragView>
  /** The medium that is dragged out of its panel; while it is on its way nobody else can read it. */
  draggedMedium: MediaItem | null
  /** The place of the track that is dragged to another one. */
  draggedTrack: number | null
  hover: Store<ClipHover | null>
  overlay: Store<Overlay | null>
  /** The tracks that the panel shows, as they are now. */
  tracks(): TimelineTrack[]
  /** Timeline seconds under a screen position; negative over the track headers. */
  timeAt(clientX: number): number
  /** The picture that begins nearest to it, or the cut beside that: where a cut can go. */
  frameAt(clientX: number): number
}

export function panelTracks(state: EditorState, compositionId: string | undefined): TimelineTrack[] {
  if (!compositionId || compositionId === state.activeCompositionId) return state.tracks
  const composition = state.compositions.find(({ id }) => id === compositionId)
  return composition ? (composition.tracks ?? NO_TRACKS) : state.tracks
}

const NO_TRACKS: TimelineTrack[] = []

export function createStage(editor: EditorContextValue, { compositionId, secondary = false }: StageOptions) {
  const stage: Stage = {
    compositionId,
    secondary,
    editor,
    operations: timelineOperations(editor),
    area: null,
    isScrubbing: false,
    dragView: createStore(NO_DRAG_VIEW),
    draggedMedium: null,
    draggedTrack: null,
    hover: createStore<ClipHover | null>(null),
    overlay: createStore<Overlay | null>(null),
    tracks: () => panelTracks(editor.getState(), compositionId),
    timeAt(clientX) {
      const { area } = stage
      if (!area) return 0
      const x = clientX - area.getBoundingClientRect().left + area.scrollLeft - HEADER_WIDTH
      return x / editor.zoom.pxPerSec
    },
    frameAt: (clientX) =>
      editTime({ tracks: stage.tracks(), fps: editor.getState().fps }, stage.timeAt(clientX)),
  }
  // The keys that stop the film don't reach it while a dialog is open.
  stage.overlay.subscribe(() => {
    if ((stage.overlay.get()?.kind ?? 'clipMenu') !== 'clipMenu') editor.playhead.pause()
  })
  return stage
}

export const StageContext = createContext<Stage | null>(null)

export const useStage = () => useNeeded(StageContext, 'useStage must be used within a timeline')

export const clipElement = (stage: Stage, clip: Pick<TimelineClip, 'id'>) =>
  stage.area?.querySelector<HTMLElement>(`[data-clip-id="${CSS.escape(clip.id)}"]`) ?? null

/** All clips that are drawn, by their ids. */
export const clipElements = ({ area }: Stage): ReadonlyMap<string, HTMLElement> =>
  new Map(
    [...(area?.querySelectorAll<HTMLElement>('.timeline-clip') ?? [])].map((clip) => [
      clip.dataset.clipId!,
      clip,
    ]),
  )
