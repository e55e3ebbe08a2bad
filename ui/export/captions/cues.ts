import { type Cue, captionsOn, languageOfTrack } from '@/common/captions'
import type { ExportRange } from '@/common/export'
import {
  clipEnd,
  inTimeOrder,
  isSameTime,
  type TimelineClip,
  type TimelineTrack,
  uncutId,
} from '@/common/project'
import { splitWords, textOf, textsOf } from '@/common/text'

/** How a caption appears; absent means popup. */
type CueStyle = 'popup' | 'rollup' | 'painton'

export interface CaptionCue {
  id: string
  /** Seconds. */
  startTime: number
  endTime: number
  text: string
  style?: CueStyle
  /** 1 to 15, counted from the top; the lowest one when absent. */
  row?: number
}

const WHOLE: ExportRange = { startSec: 0, endSec: Number.POSITIVE_INFINITY }

export const hasCaptions = (tracks: readonly TimelineTrack[]) =>
  tracks.some((track) => !track.hidden && captionsOn(track).some(({ disabled }) => !disabled))

/** The film without them. */
export const withoutCaptions = (tracks: readonly TimelineTrack[]): TimelineTrack[] =>
  tracks.map((track) => {
    const captions = new Set(captionsOn(track))
    const clips = track.clips.map((clip) => (captions.has(clip) ? { ...clip, disabled: true } : clip))
    return { ...track, clips }
  })

/** In caption files an empty line ends a text. Other programs break lines with other characters. */
const withoutEmptyLines = (text: string) =>
  text
    .replace(/\r\n?|[\v\f\u2028\u2029]/g, '\n')
    .replace(/\n\s*\n/g, '\n')
    .trim()

const isShown = ({ type, disabled, guideLayer }: TimelineClip) => type === 'text' && !disabled && !guideLayer

/** A caption that was cut in two says the same on both sides: here it is one again. */
function inOnePiece(clips: TimelineClip[]): TimelineClip[] {
  const whole: TimelineClip[] = []
  for (const clip of inTimeOrder(clips)) {
    const at = whole.findIndex(
      (one) =>
        isSameTime(clipEnd(one), clip.start) &&
        uncutId(one.id) === uncutId(clip.id) &&
        textOf(one) === textOf(clip),
    )
    if (at < 0) whole.push(clip)
    else whole[at] = { ...whole[at]!, duration: clipEnd(clip) - whole[at]!.start }
  }
  return whole
}

/** Words that come one by one, and for which the caption ends too early, are not seen in the film either. */
function seenOf({ duration, props }: TimelineClip, text: string): string {
  const times = (props?.wordTimes ?? []) as number[]
  const seen = times.filter((time) => time < duration).length
  const parts = splitWords(text.trim())
  const ends = parts.flatMap((part, at) => (/\S/.test(part) ? at + 1 : []))
  const isCut = seen > 0 && seen < times.length && ends.length === times.length
  return isCut ? parts.slice(0, ends[seen - 1]).join('') : text
}

/** The captions of a timeline by time, counted from the film's start; all its texts where none is one. */
export function captionCues(tracks: readonly TimelineTrack[], { startSec, endSec } = WHOLE): Cue[] {
  const seen = tracks.filter(({ hidden }) => !hidden)
  const captions = seen.flatMap((track) => inOnePiece(captionsOn(track).filter(isShown)))
  return inTimeOrder(captions.length > 0 ? captions : seen.flatMap(({ clips }) => clips.filter(isShown)))
    .flatMap((clip) =>
      textsOf(clip).map(({ time, text }, index, all) => ({
        start: Math.max(clip.start + time, startSec) - startSec,
        end:
          Math.min(clip.start + Math.min(all[index + 1]?.time ?? clip.duration, clip.duration), endSec) -
          startSec,
        text: withoutEmptyLines(seenOf(clip, text)),
      })),
    )
    .filter(({ start, end, text }) => text && end > start)
}

/** Says the same in words or letters of its own: in one file with the others each line would stand twice. */
const OWN_VERSION = /^(?:zh-(?:tw|hk|hant)|sr-latn|pt-br|es-(?:419|mx))$/

/** Captions of one language leave as one file, on however many tracks they lie; of unknown ones those of each name. */
export function captionFiles(tracks: readonly TimelineTrack[]) {
  const present = tracks.filter((track) => hasCaptions([track]))
  if (present.length === 0) return [{ suffix: '', language: undefined, tracks: [...tracks] }]
  const known = new Set(present.map(languageOfTrack).filter(Boolean))
  const suffixOf = (track: TimelineTrack) => {
    const language = languageOfTrack(track)
    // "en-us" is the "en" of another track.
    const [code] = language?.split('-') ?? []
    if (language) return `.${known.has(code) && !OWN_VERSION.test(language) ? code : language}`
    const isFirst = known.size === 0 && track.name === present[0]!.name
    return isFirst ? '' : ` - ${track.name.replace(/[\\/:*?"<>|]/g, ' ').trim()}`
  }
  return [...new Set(present.map(suffixOf))].map((suffix) => ({
    suffix,
    language: /^\.(.+)/.exec(suffix)?.[1],
    tracks: present.filter((track) => suffixOf(track) === suffix),
  }))
}
