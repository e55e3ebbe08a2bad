import type { AutoExposure } from '@/common/colour'
import type { QualitySettings, TimelineClip } from '@/common/project'
import { withPart } from './find'

/** Where something lies in the new file that the old one had at that second; without it, in none. */
type Place = ((time: number) => number) | null

const placed = <Entry extends { time: number }>(list: readonly Entry[], place: NonNullable<Place>): Entry[] =>
  list.map((entry) => ({ ...entry, time: place(entry.time) }))

function cleanedVoice(clip: TimelineClip, place: Place, length: number): TimelineClip {
  const { enhancedAudioSrc, enhancedAudioSpan, ...props } = clip.props ?? {}
  if (!enhancedAudioSrc) return clip
  const span = enhancedAudioSpan ?? { from: 0, to: length }
  const moved = place && {
    enhancedAudioSrc,
    enhancedAudioSpan: { from: place(span.from), to: place(span.to) },
  }
  return { ...clip, props: { ...props, ...moved } }
}

interface Made {
  mediaId?: string
  /** The second of the source with which it begins. */
  begins?: number
  /** The seconds of the source that a cleaned voice has; null for all. */
  span?: { from: number; to: number } | null
}
/** With the names of their tools. */
const MADE: Readonly<Record<string, string>> = {
  aiErase: 'Objekt entfernen',
  aiBgRemove: 'Hintergrund entfernen',
  aiCompress: 'Komprimierung',
  aiUpscale: 'KI-Hochskalierung',
  aiReplace: 'Im Bild ersetzen',
  aiExtend: 'Bild erweitern',
  aiSketch: 'Skizze ausmalen',
  aiFoley: 'Ton zum Bild',
  aiVoiceSwap: 'Stimme tauschen',
  aiDubbedSound: 'Ton übersetzen',
  aiDubbing: 'Übersetzung',
  aiLipSync: 'Lip-Sync',
  aiStems: 'Spuren trennen',
  aiVoiceIsolate: 'Stimme optimieren',
  // A cloned voice goes on speaking.
  aiVoiceClone: '',
  aiOwnVoice: '',
}
/** Photos have tools of their own for some of it. */
const MADE_OF_PHOTOS: typeof MADE = {
  ...MADE,
  aiErase: 'Radieren',
  aiBgRemove: 'Freistellen',
  aiUpscale: 'Upscaler',
}

/** Which tools made such media for a clip that belong to its source, and cost what they did to have again. */
export function madeForSource({ type, props }: TimelineClip, isSuch: (mediaId: string) => boolean): string[] {
  const names = type === 'image' ? MADE_OF_PHOTOS : MADE
  const quality = Object.entries((props?.quality ?? {}) as Record<string, Made>)
  const made = quality.flatMap(([name, { mediaId = '' }]) => (isSuch(mediaId) && names[name]) || [])
  return [...made, ...(props?.enhancedAudioSrc && isSuch('') ? [MADE.aiVoiceIsolate!] : [])]
}

/** What tools made of the source, or to be heard with it, and may still be laid onto the timeline. */
function madeByTools(clip: TimelineClip, place: Place, length: number): TimelineClip {
  const quality = Object.entries((clip.props?.quality ?? {}) as Record<string, Made>)
  if (!quality.some(([name]) => name in MADE)) return clip
  const moved = quality.flatMap(([name, made]) => {
    if (!(name in MADE)) return [[name, made]]
    if (!place) return []
    if (made.span === undefined) return [[name, { ...made, begins: place(made.begins ?? 0) }]]
    const { from, to } = made.span ?? { from: 0, to: length }
    return [[name, { ...made, span: { from: place(from), to: place(to) } }]]
  })
  return withPart(clip, 'props', { quality: Object.fromEntries(moved) })
}

/** Such as the key for a ground that a tool has painted green: it would make holes in another picture. */
export function withoutSourceEffects(clip: TimelineClip): TimelineClip {
  const own = clip.effectInstances?.filter(({ madeFor }) => !madeFor)
  return own?.length === clip.effectInstances?.length ? clip : { ...clip, effectInstances: own }
}

/** Each thing that is found out about a medium and kept in the clips that play it. What people chose for it stays. */
const MEASURED: readonly ((clip: TimelineClip, place: Place, length: number) => TimelineClip)[] = [
  function steadiness({ stabilization, ...clip }, place) {
    if (place)
      return stabilization
        ? {
            ...clip,
            stabilization: { ...stabilization, corrections: placed(stabilization.corrections, place) },
          }
        : clip
    const { stabilizationKeyframes, ...props } = clip.props ?? {}
    return stabilizationKeyframes ? { ...clip, props } : clip
  },
  cleanedVoice,
  (clip, place) => (place ? clip : withoutSourceEffects(clip)),
  madeByTools,
  function lightOfFaces(clip, place) {
    const { faces, ...settings } = (clip.props?.autoExposure ?? {}) as AutoExposure
    if (!faces) return clip
    const moved = place && { faces: faces.map(([time, light]) => [place(time), light] as const) }
    return withPart(clip, 'props', { autoExposure: { ...settings, ...moved } })
  },
  function focus(clip, place) {
    const quality = clip.props?.quality as QualitySettings | undefined
    const { focusPath, ...settings } = quality?.autoReframe ?? {}
    if (!focusPath) return clip
    const moved = place && { focusPath: placed(focusPath, place) }
    return withPart(clip, 'props', { quality: { ...quality, autoReframe: { ...settings, ...moved } } })
  },
  function loudness(clip, place) {
    const { autoLevel, ...effects } = clip.audio?.effects ?? {}
    return autoLevel && !place ? { ...clip, audio: { ...clip.audio, effects } } : clip
  },
]

/** Paint stays on its pictures of the film, which are counted in the project's frames. */
export function withPaint(
  clip: TimelineClip,
  place: NonNullable<Place>,
  fps: number,
  nextFps = fps,
): TimelineClip {
  if (!clip.paintStrokes?.length) return clip
  const frameAt = (frame: number) => Math.round(place(frame / fps) * nextFps)
  const paintStrokes = clip.paintStrokes.map(({ frame, frameRange: range, ...stroke }) => ({
    ...stroke,
    frame: frameAt(frame ?? 0),
    ...(range && { frameRange: [frameAt(range[0]), frameAt(range[1])] as [number, number] }),
  }))
  return { ...clip, paintStrokes }
}

/** A clip that plays another medium from now on. */
export const withoutMeasured = (clip: TimelineClip): TimelineClip =>
  MEASURED.reduce((next, change) => change(next, null, 0), clip)

interface Film {
  /** Seconds of the old file. */
  length: number
  /** Of the project. */
  fps: number
}

/** A clip whose new file shows the same take, from that second of the old one on. */
export function measuredFrom(clip: TimelineClip, from: number, { length, fps }: Film): TimelineClip {
  const place = (time: number) => time - from
  const moved = MEASURED.reduce((next, change) => change(next, place, length), clip)
  return withPaint(moved, place, fps)
}

/** A clip whose medium runs so many times as fast. What was made to be heard with it before has the old pace. */
export function measuredAtPace(clip: TimelineClip, pace: number, fps: number): TimelineClip {
  const place = (time: number) => time / pace
  const silent = madeByTools(cleanedVoice(clip, null, 0), null, 0)
  return withPaint(
    MEASURED.reduce((next, change) => change(next, place, 0), silent),
    place,
    fps,
  )
}
