import { anyTrackSolo, isTrackAudible, isTrackMuted, isTrackSolo } from '@/common/audio'
import { pick, thousandths } from '@/common/basics'
import {
  aspectRatioOf,
  canvasOf,
  type EditorState,
  isMainTrack,
  MAIN_COMPOSITION_ID,
  type MediaItem,
  type TimelineClip,
} from '@/common/project'
import { timecodeSecond } from '@/common/time'
import { filmLength } from '../tail'

/** How much of the project is told. */
interface Detail {
  clip(clip: TimelineClip): object | null
  medium(item: MediaItem): object | null
}

const told = <Item>(items: readonly Item[], tell: (item: Item) => object | null) =>
  items.map(tell).filter((entry) => entry !== null)

/** At some rates the clock that people read beside the picture is slower than seconds. */
function clockOf(fps: number) {
  const second = thousandths(timecodeSecond(fps))
  if (second === 1) return {}
  return {
    timecode: `What the user reads and names as a time is slower than seconds: divide seconds by ${second} before you tell the user a time, and pass a time that the user names as text, as it stands: "1:02:03"`,
  }
}

/** Of an open composition nobody sees here that it is only a part of the film. */
function insideOf({ compositions, activeCompositionId }: EditorState) {
  const [film, open] = [MAIN_COMPOSITION_ID, activeCompositionId].map((wanted) =>
    compositions.find(({ id }) => id === wanted),
  )
  if (!film || !open || open === film) return {}
  return {
    composition: `only the inside of "${open.name}" is shown and changed here, not the film around it, which lasts ${thousandths(filmLength(film))}s: to change that, the user first goes back to it by "${film.name}" above the timeline`,
  }
}

/** The open project as a model reads it; ids are those that the other tools take. */
export function summarizeEditorState(state: EditorState, { clip, medium }: Detail) {
  const { loudnessTarget: loudness, trackControls, tracks } = state
  const canvas = canvasOf(state)
  const anySolo = anyTrackSolo(tracks, trackControls)
  return {
    ...pick(state, ['projectName', 'fps', 'playheadPosition', 'selectedClipIds']),
    ...pick(state, ['editMode', 'rippleMode', 'soloEditClipId']),
    ...clockOf(state.fps || 30),
    ...insideOf(state),
    canvas: { ...canvas, aspectRatio: aspectRatioOf(canvas) },
    // Of a long film the last clips may not be told.
    duration: thousandths(filmLength(state)),
    loudnessTarget: {
      preset: loudness.presetId,
      lufs: loudness.targetLUFS,
      true_peak: loudness.truePeakLimit,
    },
    timelineInPoint: state.timelineInPoint,
    timelineOutPoint: state.timelineOutPoint,
    markers: state.markers.map(({ id, time, label, category }) => ({ id, time, label, category })),
    tracks: tracks.map((track) => ({
      ...pick(track, ['id', 'name', 'type']),
      muted: isTrackMuted(track, trackControls),
      solo: isTrackSolo(track, trackControls),
      audible: isTrackAudible(track, tracks, trackControls, anySolo),
      volume: trackControls?.[track.id]?.volume ?? 100,
      locked: Boolean(track.locked),
      hidden: Boolean(track.hidden),
      isMainTrack: isMainTrack(track),
      clips: told(track.clips, clip),
    })),
    media: told(state.media, medium),
    mediaBins: state.mediaBins.map(({ id, name, parentId, mediaIds }) => ({ id, name, parentId, mediaIds })),
  }
}
