import { filePathOf, isPath } from '@/common/media/address'
import { clipIs, type MediaItem, type TimelineClip } from '@/common/project'
import { playedBetween, playedPiece, type SpeedTimeMap } from '@/common/speed'

export function clipCarriesAudio(
  clip: TimelineClip | null | undefined,
  media: Pick<MediaItem, 'type' | 'hasAudio'> | null | undefined,
): boolean {
  if (!clip || clip.disabled || clip.audio?.muted || clip.isFreezeFrame) return false
  if (media?.hasAudio === false || !clipIs(clip, 'heard')) return false
  // A medium that was taken out of the list still plays in the film.
  const type = media ? media.type : (clip.url || clip.path) && clip.type
  return type === 'audio' || type === 'video'
}

interface ClipAudioSpan {
  /** Source seconds. */
  start: number
  end: number
  srcDuration: number
  /** Timeline seconds of the clip inside the range. */
  played: number
}

/**
 * Seconds of compressed sound that are read before a wanted place: it begins rightly only a little later. An MP3 keeps
 * parts of its frames in those before, many of them where it is packed small.
 */
export const SOUND_LEAD = 0.25

/** Seconds by which a clip may play more than was cleaned: roundings. */
const ROUNDING_S = 0.05

/**
 * A cleaned recording that is heard in place of a clip's own sound. A clip that was made longer than what was cleaned
 * sounds as it was recorded: half of it would be silent.
 */
function enhancedSoundOf(clip: TimelineClip): { address: string; begins: number } | null {
  const { enhancedAudioSrc: address, enhancedAudioSpan: span } = clip.props ?? {}
  if (typeof address !== 'string' || !address) return null
  if (!span) return { address, begins: 0 }
  const played = playedPiece(clip)
  const isCovered = played.in > span.from - ROUNDING_S && played.out < span.to + ROUNDING_S
  return isCovered ? { address, begins: span.from } : null
}

type SoundFile = Partial<Pick<MediaItem, 'path'>> & { url?: string | null }

interface SoundSource {
  /** On this machine; null when there is only an address. */
  path: string | null
  address: string | null
  /** The source second with which it begins. */
  begins: number
  /** The microphone that alone is heard of two: 0 left, 1 right. */
  side?: 0 | 1
}

const SIDES: Readonly<Record<string, 0 | 1>> = { 'mono-left': 0, 'mono-right': 1 }

/**
 * What a clip sounds from, for all who play, cut or measure it. The medium goes before what the clip itself remembers,
 * as for its picture: it may have got another file since, such as one that runs at another rate.
 */
export function soundSourceOf(clip: TimelineClip, media?: SoundFile | null): SoundSource {
  const copy = clip.isReversed ? clip.reversedMediaPath : null
  const enhanced = copy ? null : enhancedSoundOf(clip)
  const places = copy
    ? [copy]
    : [enhanced?.address, media?.url, media?.path, clip.url, clip.path, clip.src].filter(
        (place) => typeof place === 'string' && place !== '',
      )
  const { enabled, mode } = clip.audio?.effects?.channelFill ?? {}
  return {
    path: places.map(filePathOf).find(isPath) ?? null,
    address: places[0] ?? null,
    // A reversed copy begins where the clip's stretch does.
    begins: copy ? (clip.reversedSourceIn ?? clip.inPoint ?? clip.sourceIn ?? 0) : (enhanced?.begins ?? 0),
    side: enabled ? SIDES[String(mode)] : undefined,
  }
}

/** The stretch of a clip's source that a range of the timeline plays; without a range, the whole clip. */
export function clipAudioSourceSpan(
  clip: TimelineClip,
  media?: Pick<MediaItem, 'duration'> | null,
  speedMap?: SpeedTimeMap | null,
  range?: { renderStart?: number; renderEnd: number } | null,
): ClipAudioSpan {
  const srcDuration = media?.duration || clip.originalDuration || clip.duration || 0
  const length = clip.duration || srcDuration
  const clipStart = clip.start || 0
  const rangeStart = range ? (range.renderStart ?? 0) : clipStart
  const rangeEnd = range ? range.renderEnd : clipStart + length
  const skip = Math.max(0, rangeStart - clipStart)
  const lead = Math.max(0, clipStart - rangeStart)
  const played = Math.max(0, Math.min(length - skip, rangeEnd - rangeStart - lead))
  const piece = playedBetween(clip, skip, skip + played, srcDuration, speedMap ?? undefined)
  return { start: piece.in, end: piece.out, srcDuration, played }
}

/** Names a decoded stretch of a medium, so that clips using the same one share it. */
export const audioSpanCacheKey = (mediaId: string, start: number, end: number) =>
  `${mediaId}|${start.toFixed(3)}|${Math.max(0, end - start).toFixed(3)}`
