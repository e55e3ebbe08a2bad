/*
 * Turns a project into a plain OpenTimelineIO object: a timeline holding a stack of tracks, whose
 * children are clips and gaps. exportOTIO settles rate and track order, then trackRecord walks
 * each track and gathers a clip's media reference, effects and own data. Ranges are counted in
 * pictures at the one rate passed down from the top, so that rate must not differ between helpers.
 * What the schema has no field for goes into metadata.
 */
import { clipIs, type TimelineClip, type TimelineTrack } from '@/common/project'
import { textOf } from '@/common/text'
import { exactFrameRate } from '@/common/time'
import { isSilent } from './level'
import { placedClips } from './placed'
import { soundsApart } from './prepare'
import {
  addressOf,
  clipName,
  firstPictureOf,
  type InterchangeProject,
  isInFilm,
  picturesIn,
  rateOf,
  secondsIn,
  sourceNameOf,
  sourceOf,
} from './source'

type OtioRecord = Record<string, unknown>

/**
 * Start and duration are counts of pictures, not seconds: range(50, 100, 25) begins at second 2
 * and lasts 4 seconds.
 */
const range = (start: number, duration: number, rate: number) => {
  const time = (value: number) => ({ OTIO_SCHEMA: 'RationalTime.1', value, rate: exactFrameRate(rate) })
  return { OTIO_SCHEMA: 'TimeRange.1', start_time: time(start), duration: time(duration) }
}

/**
 * A found source wins over the clip's type. Without one, a layer is described as a generator, and
 * anything else is marked as missing so that its place in the track survives.
 */
function referenceOf(clip: TimelineClip, project: InterchangeProject, rate: number): OtioRecord {
  const { media } = project
  const source = sourceOf(clip, media)
  if (source) {
    // An unknown or zero length gives a null range instead of an empty one.
    const duration = secondsIn(clip, project)
    return {
      OTIO_SCHEMA: 'ExternalReference.1',
      name: sourceNameOf(clip, media),
      target_url: addressOf(source),
      available_range: duration
        ? range(firstPictureOf(clip, media, rate), picturesIn(duration, rate), rate)
        : null,
    }
  }
  if (!clipIs(clip, 'layer')) return { OTIO_SCHEMA: 'MissingReference.1' }
  return {
    OTIO_SCHEMA: 'GeneratorReference.1',
    generator_kind: clip.type,
    name: clipName(clip) || clip.type,
    parameters: { type: clip.type, ...clip.props, ...(clip.type === 'text' && { text: textOf(clip) }) },
  }
}

/**
 * Normal speed adds no warp. A rate of 0 becomes a freeze frame, other rates a linear warp with
 * the rate as its scalar, placed before the clip's own effects.
 */
function effectsOf(clip: TimelineClip): OtioRecord[] {
  const rate = rateOf(clip)
  const kind = rate === 0 ? 'FreezeFrame' : 'LinearTimeWarp'
  const warp = { OTIO_SCHEMA: `${kind}.1`, name: 'Speed', effect_name: kind, time_scalar: rate }
  const effects = (clip.effectInstances ?? []).map(({ name, effectId, params }) => ({
    OTIO_SCHEMA: 'Effect.1',
    name: name || effectId || 'Effect',
    effect_name: effectId || name || '',
    metadata: { params: params ?? {} },
  }))
  return rate === 1 ? effects : [warp, ...effects]
}

/** What only this editor understands, so that nothing of it is lost. */
function ownData(clip: TimelineClip): OtioRecord {
  const { transitionIn, transition, type, blendMode, props, keyframes, captionData } = clip
  // An empty keyframes object counts as none. Spreading false or undefined adds no key, so absent
  // values leave no trace in the metadata.
  const hasKeys = keyframes && Object.keys(keyframes).length > 0
  return {
    ...((transitionIn ?? transition) && { zq_transition: transitionIn ?? transition }),
    clip_type: type,
    ...(blendMode && blendMode !== 'normal' && { blend_mode: blendMode }),
    ...(props && { zq_props: props }),
    ...(hasKeys && { zq_keyframes: keyframes }),
    ...(captionData && { zq_caption: captionData }),
  }
}

function trackRecord(track: TimelineTrack, project: InterchangeProject, rate: number): OtioRecord {
  const children: OtioRecord[] = []
  // The end of the last clip written, in pictures. Children have no position of their own; it
  // follows from the lengths before them, so clips must come in order of time.
  let at = 0
  for (const { clip, from, to, source } of placedClips(track.clips, rate)) {
    // A first clip from 50 to 150 gets a gap of 50 before it; a next one starting at 150 gets
    // none.
    if (from > at) children.push({ OTIO_SCHEMA: 'Gap.1', name: '', source_range: range(0, from - at, rate) })
    const effects = effectsOf(clip)
    // A clip that is silent or not in the film is disabled rather than dropped, since dropping it
    // would pull later clips forward.
    children.push({
      OTIO_SCHEMA: 'Clip.1',
      name: clipName(clip) || 'Clip',
      source_range: range(firstPictureOf(clip, project.media, rate) + source, to - from, rate),
      media_reference: referenceOf(clip, project, rate),
      ...(effects.length > 0 && { effects }),
      ...((!isInFilm(clip) || isSilent(clip, project)) && { enabled: false }),
      metadata: ownData(clip),
    })
    at = to
  }
  const { id, name, type, locked = false, muted = false, hidden } = track
  // Sound tracks go by muted, others by hidden. A muted picture track stays enabled and keeps the
  // flag in its metadata.
  const isOff = type === 'audio' ? muted : hidden
  return {
    OTIO_SCHEMA: 'Track.1',
    name: name || `Track ${id}`,
    kind: type === 'audio' ? 'Audio' : 'Video',
    children,
    ...(isOff && { enabled: false }),
    metadata: { zq_track_id: id, zq_track_type: type, locked, muted },
  }
}

export function exportOTIO(project: InterchangeProject): OtioRecord {
  const active = project.compositions?.find(({ id }) => id === project.activeCompositionId)
  // An fps of 0 falls through as a missing one does: first to the open composition, then to 30.
  const rate = project.fps || active?.frameRate || 30
  // The open composition lies in the tracks, where it may be newer than in the list.
  const shown = project.tracks.length > 0 ? project.tracks : (active?.tracks ?? [])
  const isSound = ({ type }: TimelineTrack) => type === 'audio'
  // The last picture lies on top there; sounds are numbered from the first one on.
  const pictures = shown.filter((track) => !isSound(track)).toReversed()
  // Pictures A, B and sound S come out as B, A, the tracks from soundsApart, then S. That call
  // gets the shown tracks, which may come from the composition.
  const tracks = [...pictures, ...soundsApart({ ...project, tracks: shown }), ...shown.filter(isSound)]
  return {
    OTIO_SCHEMA: 'Timeline.1',
    name: project.projectName || 'Untitled',
    global_start_time: { OTIO_SCHEMA: 'RationalTime.1', value: 0, rate: exactFrameRate(rate) },
    tracks: {
      OTIO_SCHEMA: 'Stack.1',
      name: 'Tracks',
      children: tracks.map((track) => trackRecord(track, project, rate)),
    },
    metadata: { zq_version: '2.0', exported_at: new Date().toISOString(), fps: rate },
  }
}
