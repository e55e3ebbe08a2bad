import { MAIN_COMPOSITION_ID } from './composition'
import { defaultCanvasSettings } from './defaults'
import type { MediaItem } from './media'
import type { EditorState } from './state'
import type { TimelineState } from './timelineFile'

/** Thumbnails are made anew when a project opens; picked files live in the page only. */
const withoutPictures = ({ thumbnail: _thumbnail, file: _file, ...item }: MediaItem): MediaItem => item

/** What a project's timeline file takes from the editor: always the main composition, whichever is open. */
export function timelineStateOf(
  state: EditorState,
  editorExtensions: Record<string, unknown>,
): TimelineState & { projectDuration: number } {
  const main = state.compositions?.find(({ id }) => id === MAIN_COMPOSITION_ID)
  const isMainOpen = !main || state.activeCompositionId === MAIN_COMPOSITION_ID
  return {
    projectName: state.projectName,
    tracks: isMainOpen ? state.tracks : main.tracks,
    projectDuration: state.projectDuration,
    selectedClipId: state.selectedClipId,
    snapping: state.snapping,
    rippleMode: state.rippleMode,
    trackControls: state.trackControls,
    zoom: state.zoom || 1,
    scrollPosition: state.scrollPosition || 0,
    playheadPosition: state.playheadPosition || 0,
    markers: state.markers || [],
    media: (state.media || []).map(withoutPictures),
    canvasSettings: state.canvasSettings || defaultCanvasSettings(),
    timelineInPoint: state.timelineInPoint ?? null,
    timelineOutPoint: state.timelineOutPoint ?? null,
    fps: state.fps || null,
    captionExportMode: state.captionExportMode ?? null,
    backgroundExportQueue: state.backgroundExportQueue || [],
    loudnessTarget: state.loudnessTarget || null,
    linkedPairs: state.linkedPairs || [],
    timelineDisplayMode: state.timelineDisplayMode,
    loopPlayback: state.loopPlayback ?? false,
    editorExtensions,
  }
}
