import { getGraphicExportMeta } from '@/common/graphics'
import {
  computeTracksDuration,
  type EditorExtensions,
  FILE_FIELDS,
  type FileField,
  laterVersionOf,
  savedOrInitial,
  type TimelineFile,
  type TimelineState,
  unknownFileFields,
} from '@/common/project'
import { timelineEnd } from '@/common/timeline'

const graphicSeconds = ({ editorExtensions }: TimelineState) =>
  getGraphicExportMeta(editorExtensions?.graphicDocument)?.durationSec

/** Where a state that a page hands over may lack a field, and a fresh project's value is not what the file holds. */
const UNSET: Partial<Record<FileField, () => unknown>> = {
  trackControls: () => ({}),
  zoom: () => 1,
  fps: () => null,
  loudnessTarget: () => null,
  canvasSettings: () => ({
    aspectRatio: '16:9',
    backgroundColor: '#000000',
    backgroundImage: null,
    backgroundBlur: 0,
  }),
  tracks: () => [],
}

/** The saved form of an editor state: all that the table of its fields saves, and what later versions have added. */
export function toTimelineFile(state: TimelineState, savedAt: string): TimelineFile {
  // The editor only ever raises its own length, so after a trim that one is too long: `duration` stands for it.
  const { projectName, projectDuration, tracks, ...fields } = Object.fromEntries(
    FILE_FIELDS.map((field) => [field, state[field] ?? UNSET[field]?.() ?? savedOrInitial(field, null)]),
  ) as unknown as Pick<TimelineFile, FileField>
  return {
    version: laterVersionOf(state.version),
    saved_at: savedAt,
    ...(state.projectName ? { projectName } : {}),
    duration: graphicSeconds(state) || computeTracksDuration(state.tracks) || projectDuration || 0,
    tracks,
    ...unknownFileFields(state),
    ...fields,
    zoom: fields.zoom || 1,
    selectedClipIds: state.selectedClipIds || [],
    editorExtensions: state.editorExtensions || {},
  }
}

/** How long the film is that somebody works on: what was cut of several cameras lies beside their recordings. */
export function filmSeconds({ duration, tracks, editorExtensions }: TimelineFile): number {
  const { compositions = [], lastCompositionId } = (editorExtensions ?? {}) as EditorExtensions
  const open = compositions.find(({ id }) => id === lastCompositionId)
  const isNested = tracks.some(({ clips }) => clips.some((clip) => clip.compositionId === open?.id))
  return (open && !isNested && timelineEnd(open.tracks)) || duration
}
