import {
  anyTrackSolo,
  clipLevelAt,
  clipPanAt,
  clipVolumeAt,
  isTrackAudible,
  type SpeechSpan,
  soundTrackOf,
  speechSpansOf,
  trackGain,
  trackLevelOf,
} from '@/common/audio'
import { countPassing } from '@/common/basics'
import { propsAt } from '@/common/keyframes'
import {
  type Composition,
  clipEnd,
  holdsSounds,
  isDrawn,
  isOfClip,
  type TimelineClip,
  type TimelineTrack,
} from '@/common/project'
import { sortedClipsOf, timelineEnd } from './clipOrder'
import { longestCompositionLength, nestedComposition } from './compositions'
import { crossedWithNeighbours } from './crossedSounds'
import { giversOf, matteIdsOf, pictureGiversOf } from './givers'
import { effectClipsAt } from './looks'
import { speechWithin } from './soundPlan'
import { clipSourceRate, END_TOLERANCE, mediaFrameRate, SAME_INSTANT, shownFrameTime } from './sourceTime'
import {
  type CutMovement,
  cutMovementAt,
  NO_TRANSITION,
  type TransitionState,
  transitionStateAt,
} from './transitions'
import type { ActiveClip, Timeline } from './types'

/** Place of the first clip that has not ended; clips of a track don't overlap. */
const firstCandidate = (clips: readonly TimelineClip[], time: number) =>
  countPassing(clips, (clip) => clipEnd(clip) < time)

interface Scope {
  timeline: Timeline
  time: number
  /** Where it ends: a composition can be longer than what lies in it. */
  end: number
  /** Of the nested composition, in front of the keys of its clips. */
  keyPrefix: string
  /** Gain of everything around a nested composition. */
  gain: number
  /** How fast a nested composition is played. */
  rate: number
  /** Compositions being drawn, so that one that contains itself ends. */
  inside: readonly string[]
  /** How many clips there may still be at once: compositions that show others multiply. */
  room: { clips: number }
}

const MOST_AT_ONCE = 2000

interface Place {
  track: TimelineTrack
  trackIndex: number
}

function activeOn(
  scope: Scope,
  place: Place,
  isSeen: boolean,
  isThere = ({ id, disabled }: TimelineClip) =>
    !disabled && (!scope.timeline.soloClipId || isOfClip(id, scope.timeline.soloClipId)),
): ActiveClip[] {
  const { timeline, end } = scope
  const clips = sortedClipsOf(place.track)
  // Behind the end the timeline keeps showing its last picture.
  const time = Math.min(scope.time, end)
  const uses: ActiveClip[] = []
  for (let i = firstCandidate(clips, time - END_TOLERANCE); i < clips.length; i++) {
    const clip = clips[i]!
    if (clip.start > time + SAME_INSTANT) break
    if (!isThere(clip)) continue
    if (scope.room.clips-- <= 0) break
    const hasEnded = time >= clipEnd(clip) - SAME_INSTANT
    const holdsEnd = hasEnded && clipEnd(clip) >= end - END_TOLERANCE
    if (hasEnded && !holdsEnd) continue
    const at = Math.max(clip.start, Math.min(time, clipEnd(clip)))
    const isAlone = !isSeen || Boolean(timeline.soloClipId)
    const state = transitionStateAt(clip, clips[i - 1], clips[i + 1], at, isAlone)
    const movement = isAlone ? null : cutMovementAt(clip, clips[i - 1], clips[i + 1], at)
    const use = activate(scope, place, clip, at - clip.start, state, holdsEnd)
    const beside = isSeen ? hiddenGivers(scope, clip) : []
    if (beside.length > 0) use.beside = beside
    if (movement) uses.push(...moved(scope, place, use, movement, clips[i - 1], clips[i + 1]))
    else uses.push(use)
  }
  return uses
}

/** An effect that is switched off reads nothing. */
const readBy = ({ effectInstances }: TimelineClip): string[] =>
  pictureGiversOf({ effectInstances: effectInstances?.filter(({ enabled }) => enabled !== false) }).flat()

const isHidden = ({ track }: Place, clip: TimelineClip) => Boolean(track.hidden || clip.disabled)

/** What an effect reads is mostly hidden, and a matte may be a guide: nobody shall see or hear it by itself. */
function hiddenGivers(scope: Scope, clip: TimelineClip): ActiveClip[] {
  const read = readBy(clip)
  const all = [...read, ...matteIdsOf(clip)]
  if (all.length === 0) return []
  return drawnTracks(scope).flatMap((place) => {
    const idsOf = (one: TimelineClip) => (one.guideLayer ? all : isHidden(place, one) ? read : [])
    return activeOn({ ...scope, gain: 0 }, place, false, (one) => idsOf(one).includes(one.id))
  })
}

/** A clip inside a transition that mixes it with its neighbour, and that neighbour, the leaving one first. */
function moved(
  scope: Scope,
  place: Place,
  use: ActiveClip,
  movement: CutMovement,
  last: TimelineClip | undefined,
  next: TimelineClip | undefined,
): ActiveClip[] {
  const own = { ...use, movement }
  if (movement.role === 'to')
    return [
      { ...heldStill(scope, place, last!, last!.duration), movement: { ...movement, role: 'from' } },
      own,
    ]
  return [own, { ...heldStill(scope, place, next!, 0), movement: { ...movement, role: 'to' } }]
}

const runsAt = (clip: TimelineClip, time: number) =>
  clip.start <= time + SAME_INSTANT && time < clipEnd(clip) - SAME_INSTANT

/** From whom a clip takes something at one of its edges, and who isn't there now; those may follow others in turn. */
function besideAt(scope: Scope, clip: TimelineClip, edge: number): ActiveClip[] {
  if (giversOf(clip).length === 0) return []
  const found = new Map<string, ActiveClip>()
  const places = drawnTracks(scope).flatMap((place) =>
    place.track.clips.map((other) => ({ place, clip: other })),
  )
  const findFor = (taker: TimelineClip) => {
    const read = readBy(taker)
    for (const ids of giversOf(taker)) {
      const pieces = places.filter(
        ({ place, clip }) => ids.includes(clip.id) && (!isHidden(place, clip) || read.includes(clip.id)),
      )
      const piece = pieces.find((one) => runsAt(one.clip, edge))
      if (!piece || found.has(piece.clip.id) || pieces.some((one) => runsAt(one.clip, scope.time))) continue
      found.set(piece.clip.id, stillAt(scope, piece.place, piece.clip, edge - piece.clip.start))
      findFor(piece.clip)
    }
  }
  findFor(clip)
  return [...found.values()]
}

/** A silent picture of a clip. */
function stillAt(scope: Scope, place: Place, clip: TimelineClip, elapsed: number): ActiveClip {
  const use = activate(scope, place, clip, elapsed, NO_TRANSITION, false)
  return { ...use, trackMuted: true, trackVolume: 0, level: 0, sourceRate: 0, nestedSounds: [] }
}

/** A clip that doesn't run yet, or no more, with all that it has from others. */
function heldStill(scope: Scope, place: Place, clip: TimelineClip, elapsed: number): ActiveClip {
  const edge = elapsed > 0 ? clipEnd(clip) - END_TOLERANCE : clip.start
  const beside = [...besideAt(scope, clip, edge), ...hiddenGivers(scope, clip)]
  return {
    ...stillAt(scope, place, clip, elapsed),
    crossfadeUnderlay: true,
    ...(beside.length > 0 && { beside }),
  }
}

function activate(
  scope: Scope,
  { track, trackIndex }: Place,
  clip: TimelineClip,
  elapsed: number,
  state: TransitionState,
  holdsEnd: boolean,
): ActiveClip {
  const { timeline, keyPrefix } = scope
  const { tracks, trackControls, mediaById, compositions } = timeline
  const mediaItem = clip.mediaId ? mediaById.get(clip.mediaId) : undefined
  const composition = nestedComposition(clip, compositions)
  const source = composition
    ? { duration: longestCompositionLength(composition), fps: composition.frameRate }
    : { duration: mediaItem?.duration, fps: mediaFrameRate(mediaItem) }
  const isHeld = holdsEnd || clip.freezeSourceTime !== undefined
  const muted = !isTrackAudible(track, tracks, trackControls)
  const volume = clipVolumeAt(clip, elapsed)
  const heard = muted ? clip : crossedWithNeighbours(clip, timeline)
  const speech = timeline.speech ?? speechSpansOf(tracks, trackControls, compositions)
  const trackLevel = trackLevelOf(track, trackControls, speech, soundTrackOf(track, tracks))
  // Spreading the clip takes much longer, and this is done for each clip of each picture.
  const use: ActiveClip = Object.assign({}, clip, state, {
    props: propsAt(clip, elapsed),
    layerKey: keyPrefix + clip.id,
    url: mediaItem?.url ?? clip.url ?? clip.src ?? null,
    path: mediaItem?.path ?? clip.path ?? null,
    trackIndex,
    trackId: track.id,
    trackType: track.type,
    trackMuted: muted,
    trackGauge: track.gauge ?? 100,
    trackVolume: trackGain(trackControls, track.id),
    mediaItem,
    zIndex: tracks.length - 1 - trackIndex,
    clipTime: shownFrameTime(clip, elapsed, source),
    sourceRate: isHeld ? 0 : scope.rate * clipSourceRate(clip, elapsed, source),
    timelineClipTime: elapsed,
    transitionProgress: state.transitionIn ? state.transitionInProgress : state.transitionOutProgress,
    holdsEnd,
    crossfadeUnderlay: false,
    standby: false,
    volume,
    level: muted ? 0 : scope.gain * clipLevelAt(heard, elapsed + clip.start - heard.start, trackLevel),
    pan: clipPanAt(clip, elapsed),
  })
  if (composition && !scope.inside.includes(composition.id))
    Object.assign(use, nestedIn(scope, use, composition, speech))
  return use
}

/** How pictures between those of a slowed clip's source are made. */
export const blendingOf = (clip: TimelineClip) => clip.frameBlending ?? clip.props?.frameBlending

/** Whether slowed pictures are mixed instead of repeated. */
export const blendsFrames = (clip: TimelineClip) =>
  blendingOf(clip) === 'frame-mix' || blendingOf(clip) === 'pixel-motion'

function nestedTimes(use: ActiveClip, fps: number): { time: number; weight: number }[] {
  if (!use.preserveFrameRate) return [{ time: use.clipTime, weight: 1 }]
  const frame = use.clipTime * fps
  if (!blendsFrames(use)) return [{ time: Math.round(frame) / fps, weight: 1 }]
  const weight = frame - Math.floor(frame)
  if (weight < 0.001) return [{ time: Math.floor(frame) / fps, weight: 1 }]
  return [
    { time: Math.floor(frame) / fps, weight: 1 - weight },
    { time: Math.ceil(frame) / fps, weight },
  ]
}

function nestedIn(scope: Scope, use: ActiveClip, composition: Composition, around: readonly SpeechSpan[]) {
  const end = longestCompositionLength(composition)
  const pace = use.sourceRate / scope.rate || 1
  const speech = speechWithin([{ start: scope.time, end: scope.time, at: use.clipTime, pace }], around)
  const inner = (time: number, suffix: string): Scope => ({
    timeline: { ...scope.timeline, tracks: composition.tracks, soloClipId: null, speech },
    time,
    end,
    keyPrefix: `${use.layerKey}${suffix}/`,
    gain: use.volume * use.level,
    rate: use.sourceRate,
    inside: [...scope.inside, composition.id],
    room: scope.room,
  })
  return {
    nested: nestedTimes(use, composition.frameRate || 30).map(({ time, weight }, i) => ({
      weight,
      time,
      // Only the first picture is heard.
      clips: picturesOf({ ...inner(time, i ? '+' : ''), ...(i && { gain: 0 }) }),
      looks: effectClipsAt(composition.tracks, time, end),
    })),
    nestedSounds: soundsOf(inner(use.clipTime, '')),
  }
}

/** Solo is for the ear: whoever listens to one track goes on seeing the film. */
const drawnTracks = ({ timeline: { tracks } }: Scope): Place[] =>
  tracks.flatMap((track, trackIndex) => (isDrawn(track) ? [{ track, trackIndex }] : []))

const picturesOf = (scope: Scope): ActiveClip[] =>
  drawnTracks(scope).flatMap((place) => (place.track.hidden ? [] : activeOn(scope, place, true)))

function soundsOf(scope: Scope): ActiveClip[] {
  const { tracks, trackControls } = scope.timeline
  const someSolo = anyTrackSolo(tracks, trackControls)
  return tracks.flatMap((track, trackIndex) =>
    holdsSounds(track) && !track.hidden && isTrackAudible(track, tracks, trackControls, someSolo)
      ? activeOn(scope, { track, trackIndex }, false)
      : [],
  )
}

const whole = (timeline: Timeline, time: number): Scope => ({
  timeline,
  time,
  end: timelineEnd(timeline.tracks),
  keyPrefix: '',
  gain: 1,
  rate: 1,
  inside: [],
  room: { clips: MOST_AT_ONCE },
})

/** What is seen at a time, the track in front first; the picture under a crossfade stands before its clip. */
export const visibleClipsAt = (timeline: Timeline, time: number) => picturesOf(whole(timeline, time))

/** Seconds within which all photos are loaded: when they follow each other quickly, one is over before the next is there. */
const QUICK_CUTS = 0.6

/** Clips that start within the next seconds, as they look then: their pictures are loaded before the cut. */
export function comingClips(timeline: Timeline, time: number, ahead: number): ActiveClip[] {
  const starts = new Set<number>()
  for (const track of timeline.tracks) {
    const clips = sortedClipsOf(track)
    let place = firstCandidate(clips, time)
    while (clips[place] && clips[place]!.start <= time + SAME_INSTANT) place++
    const next = clips[place]
    if (next && next.start <= time + ahead) starts.add(next.start)
    for (const { type, start } of clips.slice(place + 1))
      if (start > time + Math.min(ahead, QUICK_CUTS)) break
      else if (type === 'image') starts.add(start)
  }
  return [...starts].flatMap((start) =>
    visibleClipsAt(timeline, start).filter((clip) => clip.start === start && !clip.crossfadeUnderlay),
  )
}

/** Clips that ended within the last seconds, as they looked then: stepping back finds their pictures there. */
export function leftClips(timeline: Timeline, time: number, behind: number): ActiveClip[] {
  const ends = new Set<number>()
  for (const track of timeline.tracks) {
    const clips = sortedClipsOf(track)
    const last = clips[firstCandidate(clips, time + END_TOLERANCE) - 1]
    if (last && clipEnd(last) >= time - behind) ends.add(clipEnd(last))
  }
  return [...ends].flatMap((end) =>
    visibleClipsAt(timeline, end - END_TOLERANCE).filter(
      (clip) => clipEnd(clip) === end && !clip.crossfadeUnderlay,
    ),
  )
}

/** What sounds at a time through an element of its own: the clips of audible audio tracks. */
export const soundingClipsAt = (timeline: Timeline, time: number) => soundsOf(whole(timeline, time))

export const withNested = (clips: readonly ActiveClip[]): ActiveClip[] =>
  clips.flatMap((clip) => [clip, ...(clip.nested ?? []).flatMap((picture) => withNested(picture.clips))])

export const withNestedSounds = (sounds: readonly ActiveClip[], visible: readonly ActiveClip[]) => [
  ...sounds,
  ...withNested([...visible, ...sounds]).flatMap((clip) => clip.nestedSounds ?? []),
]
