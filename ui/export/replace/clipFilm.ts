import { filterValues, pick } from '@/common/basics'
import { isHeld, ledOutside } from '@/common/editing'
import { clipParametersOf } from '@/common/effects'
import type { QueuedExport } from '@/common/export'
import { valuesEqual } from '@/common/graphics'
import {
  clipFieldsWhere,
  dropFields,
  type EditorState,
  findClip,
  holdsSounds,
  isMainTrack,
  seenProps,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { hdrFootageOf } from '../dialog/hdrFootage'
import { buildExportTimelinePayload } from '../exportPayload'

/** Only MOV and WebM hold pictures that can be seen through. */
export const RENDER_REPLACE_FORMATS = [
  { value: 'mp4', label: 'MP4 (H.264)', codec: 'h264', hasAlpha: false },
  { value: 'mov', label: 'MOV (ProRes)', codec: 'prores', hasAlpha: true },
  { value: 'webm', label: 'WebM (VP9)', codec: 'vp9', hasAlpha: true },
] as const

/** Light beyond that of ordinary screens is held by one kind of file only. */
export const HDR_FORMATS = [{ value: 'mp4', label: 'MP4 (H.265, HDR)' }] as const

export type RenderFormat = (typeof RENDER_REPLACE_FORMATS)[number]['value']

const trackOf = ({ tracks }: EditorState, clip: TimelineClip) =>
  tracks.find(({ clips }) => clips.some(({ id }) => id === clip.id))

/** Whether something may lie under the clip: its film must then be transparent where the clip is. */
export function needsAlpha(state: EditorState, clip: TimelineClip): boolean {
  const home = trackOf(state, clip)
  const lowest = state.tracks.findLast((track) => !holdsSounds(track))
  return Boolean(home) && home !== lowest && !isMainTrack(home!)
}

/** The light that a clip has beyond that of ordinary screens, also while it is switched off. */
export function lightOf(state: EditorState, clip: TimelineClip) {
  const clips = [dropFields(clip, ['disabled', 'guideLayer'])]
  return hdrFootageOf({ ...state, tracks: [{ id: '', name: '', type: 'video', clips }] })
}

/** Its track does to the film what it did to the clip. */
const UNMIXED = { muted: false, solo: false, gauge: 100, automationKeyframes: undefined }

/** The clip alone, as it looks and sounds now; what lies between it and its neighbours stays outside. */
function aloneOn(track: TimelineTrack, clip: TimelineClip): TimelineTrack {
  const bare = dropFields(clip, clipFieldsWhere('of', 'between', 'start', 'end'))
  return { ...track, ...UNMIXED, clips: [bare], hidden: false }
}

const FILMED = ['duration', 'mediaId', 'inPoint', ...clipFieldsWhere('of', 'inside')] as const

const filmedOf = (clip: TimelineClip) => ({ ...pick(clip, FILMED), props: seenProps(clip.props) })

/** Whether a clip can have its film: others may have changed, locked or deleted it while that was rendered. */
export function isAsFilmed({ tracks }: EditorState, clip: TimelineClip): boolean {
  const now = findClip(tracks, clip.id)
  return now !== undefined && !isHeld(now.track, now.clip) && valuesEqual(filmedOf(now.clip), filmedOf(clip))
}

/** Its film shows nothing but the clip, so such an effect would find nothing. */
const looksAtOthers = ({ effectInstances = [] }: TimelineClip) =>
  effectInstances.some(
    ({ effectId, enabled, params }) => enabled && clipParametersOf(effectId).some((name) => params[name]),
  )

export function clipFilmRequest(state: EditorState, clip: TimelineClip, format: RenderFormat): QueuedExport {
  const home = trackOf(state, clip)
  if (!home) throw new Error('Der Clip liegt nicht mehr auf der Timeline.')
  if (looksAtOthers(clip))
    throw new Error(
      'Ein Effekt dieses Clips braucht das Bild eines anderen: Mach zuerst aus beiden eine Komposition.',
    )
  const link = ledOutside(state, [clip])
  if (link)
    throw new Error(
      `„${link.taker.title || link.taker.id}“ richtet sich nach diesem Clip und fände seinen Platz im Film nicht: Löse zuerst die Verknüpfung, oder mach aus beiden eine Komposition.`,
    )
  const { codec } = RENDER_REPLACE_FORMATS.find(({ value }) => value === format)!
  const tracks = state.tracks.map((track): TimelineTrack => {
    if (track === home) return aloneOn(track, clip)
    // The sounds of all films go through this one.
    if (track.isMainAudioTrack) return { ...track, ...UNMIXED, clips: [] }
    return { ...track, hidden: true, muted: true, solo: false }
  })
  const own = new Set(tracks.map(({ id }) => id))
  const range = { startSec: clip.start, endSec: clip.start + clip.duration }
  const payload = buildExportTimelinePayload(
    {
      ...state,
      tracks,
      trackControls: filterValues(state.trackControls, (_, id) => !own.has(id)),
      masterVolume: 100,
      // Code in the clip may read the whole timeline, which these tracks are not.
      activeCompositionId: undefined,
    },
    { range },
  )
  const { width, height, fps } = payload.canvasSettings
  const transparent = needsAlpha(state, clip)
  const light = transparent ? null : lightOf(state, clip)
  return {
    payload,
    outputPath: '',
    filmPrint: null,
    width,
    height,
    fps,
    transparent,
    encoder: {
      codecWord: light ? 'h265' : codec,
      hdrMode: light?.mode,
      lightLevels: light?.lightLevels,
      crf: 16,
      preset: 'medium',
    },
  }
}
