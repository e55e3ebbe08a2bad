import { getGraphicExportMeta } from '@/common/graphics'
import { computeTracksDuration, type TimelineFile, type TimelineState } from '@/common/project'

const defaultCanvas = () => ({
  aspectRatio: '16:9',
  backgroundColor: '#000000',
  backgroundImage: null,
  backgroundBlur: 0,
})

const graphicSeconds = ({ editorExtensions }: TimelineState) =>
  getGraphicExportMeta(editorExtensions?.graphicDocument)?.durationSec

/** The saved form of an editor state. */
export function toTimelineFile(state: TimelineState, savedAt: string): TimelineFile {
  return {
    version: '1.0.0',
    saved_at: savedAt,
    ...(state.projectName ? { projectName: state.projectName } : {}),
    // The editor only ever raises its own length, so after a trim that one is too long.
    duration: graphicSeconds(state) || computeTracksDuration(state.tracks) || state.projectDuration || 0,
    tracks: state.tracks || [],
    selectedClipId: state.selectedClipId || null,
    selectedClipIds: state.selectedClipIds || [],
    snapping: state.snapping === undefined ? true : state.snapping,
    rippleMode: state.rippleMode || false,
    linkedPairs: state.linkedPairs || [],
    trackControls: state.trackControls || {},
    zoom: state.zoom || 1,
    scrollPosition: state.scrollPosition || 0,
    playheadPosition: state.playheadPosition || 0,
    markers: state.markers || [],
    timelineInPoint: state.timelineInPoint ?? null,
    timelineOutPoint: state.timelineOutPoint ?? null,
    fps: state.fps ?? null,
    captionExportMode: state.captionExportMode ?? null,
    backgroundExportQueue: state.backgroundExportQueue || [],
    loudnessTarget: state.loudnessTarget ?? null,
    timelineDisplayMode: state.timelineDisplayMode || 'timecode',
    loopPlayback: Boolean(state.loopPlayback),
    canvasSettings: state.canvasSettings || defaultCanvas(),
    media: state.media || [],
    editorExtensions: state.editorExtensions || {},
  }
}
