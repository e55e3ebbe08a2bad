/*
 * Builds caption and title clips for the timeline and moves captions between preset places. For
 * captions, the words of the lines are shifted to timeline milliseconds, cut into cues and turned
 * into clips in seconds, then styled and thinned where they crowd. Placement works on finished
 * clips: a moved caption carries a note in its props of the place it left, and a later call reads
 * that note to bring it back. Inputs are copied, not changed.
 */
import type { ResponsivePlacement } from '@/common/frame'
import type { ClipProps, TimelineClip } from '@/common/project'
import { wordsIn } from '../text/wordTimes'
import {
  DEFAULT_CAPTION_PLACEMENT,
  DEFAULT_CAPTION_STYLE,
  overlayToTextClip,
  type ResponsiveAnchor,
  type TranscriptWord,
  wordsToCaptionClips,
} from './overlays'
import { spreadWords } from './timed'
import { captionTitle } from './title'

const DEFAULT_WORDS_PER_LINE = 7

/**
 * The order counts: besideCaptions takes the first free entry, and an unknown position name falls
 * back to the first one. Margins are percent from the anchored edge.
 */
export const CAPTION_POSITIONS = [
  { id: 'bottom', label: 'Unten', anchorY: 'bottom', marginY: 14 },
  { id: 'lower', label: 'Unteres Drittel', anchorY: 'bottom', marginY: 28 },
  { id: 'top', label: 'Oben', anchorY: 'top', marginY: 12 },
] as const

type CaptionPosition = (typeof CAPTION_POSITIONS)[number]

/** A caption at another place of the picture. */
export function captionAt(
  clip: TimelineClip,
  { anchorY, marginY }: CaptionPosition,
  gaveWay?: ResponsivePlacement['gaveWay'],
): TimelineClip {
  // The old note is taken out first, so that a move without a new one leaves none behind.
  const { gaveWay: _, ...placement } = clip.props?.responsive ?? {}
  const responsive = { ...placement, anchorY, marginY, ...(gaveWay && { gaveWay }) }
  return { ...clip, props: { ...clip.props, responsive } }
}

/**
 * Clips with captionData are matched by the name of their position, where a missing one counts as
 * bottom. The others need exactly the same anchor and margin, so a text at bottom 15 stands at
 * none of the presets.
 */
function isAt({ captionData, props }: TimelineClip, { id, anchorY, marginY }: CaptionPosition): boolean {
  const placement = props?.responsive
  return captionData
    ? (captionData.style?.position ?? 'bottom') === id
    : placement?.anchorY === anchorY && placement.marginY === marginY
}

/**
 * A caption where none of those stands that are seen at the same time; one that gave way before stands where it did, if that
 * is free again. Captions of files make room by themselves.
 */
export function besideCaptions(clip: TimelineClip, others: readonly TimelineClip[]): TimelineClip {
  // The clip itself must not be among the others, or its own place would count as taken.
  const isFree = (position: CaptionPosition) => !others.some((other) => isAt(other, position))
  const now = CAPTION_POSITIONS.find((position) => isAt(clip, position))
  if (clip.captionData || !now) return clip
  const { gaveWay } = clip.props?.responsive ?? {}
  // The note holds only while the clip still stands where it was moved to. With from "bottom" and
  // to "lower", a clip at "lower" wants "bottom" again; one since put at "top" has "top" as its
  // own place.
  const own = (gaveWay?.to === now.id && CAPTION_POSITIONS.find(({ id }) => id === gaveWay.from)) || now
  const free = isFree(own) ? own : CAPTION_POSITIONS.find(isFree)
  // The same object comes back when all places are taken or the clip is already at the best one,
  // and its note stays for the next call.
  if (!free || free === now) return clip
  // The note names the wanted place, not the one just left, so a caption that moves twice still
  // finds its way home. Back there, it needs no note.
  return captionAt(clip, free, free === own ? undefined : { from: own.id, to: free.id })
}

export const CAPTION_DEFAULTS = Object.freeze({
  fontSize: DEFAULT_CAPTION_STYLE.fontSize,
  color: DEFAULT_CAPTION_STYLE.color,
  position: 'bottom',
  wordsPerLine: DEFAULT_WORDS_PER_LINE,
})

export interface SubtitleStyle {
  fontSize?: number
  color?: string
  position?: string
  wordsPerLine?: number
  /** A point of the frame, 0 to 1; goes before the position. */
  at?: { x?: number; y?: number } | null
  /**
   * False sets the width to 0; an object changes only the parts it gives, and absent keeps the
   * default outline.
   */
  outline?: false | { width?: number; color?: string }
  fontFamily?: string
  bold?: boolean
}

/** A spoken line; word times in milliseconds from its start. */
interface LineResult {
  lineId: string
  text?: string
  speaker?: string
  kind?: string
  durationS?: number
  words?: TranscriptWord[]
}

const NARRATOR = 'narrator'
/**
 * Seconds between the starts of two neighbouring captions; below this the earlier one is dropped.
 */
const CROWDED_S = 0.05

/** The words of a line, each as long as it is written. */
export const spreadWordsOverLine = (text: string, durationS: number): TranscriptWord[] =>
  durationS > 0 ? spreadWords(wordsIn(text), 0, durationS * 1000) : []

interface Lines {
  lineResults: LineResult[]
  lineTimings: Record<string, { startS?: number }>
  speakerNames?: Record<string, string>
}

/** The words of all lines at their places on the timeline; each line is one utterance. */
function collectLineWords({ lineResults, lineTimings, speakerNames = {} }: Lines) {
  let previous: string | undefined
  return lineResults.flatMap((line) => {
    const timing = lineTimings[line.lineId]
    // Skipped lines leave the previous speaker as it was, so a beat between two lines of one
    // person does not bring the name again.
    if (line.kind === 'beat' || !timing) return []
    // Words with times of their own win; otherwise the text is spread over the duration. With
    // neither words nor a positive duration the line yields nothing.
    const own = line.words?.length ? line.words : spreadWordsOverLine(line.text ?? '', line.durationS ?? 0)
    if (!own.length) return []
    const offset = (timing.startS || 0) * 1000
    const speaker = line.speaker || NARRATOR
    // A name appears only where the speaker changes. For Anna, Anna, narrator, Anna it stands
    // before the first and the fourth line.
    const name = speaker !== NARRATOR && speaker !== previous ? speakerNames[speaker] : undefined
    previous = speaker
    // The name becomes part of the first word, so the two count as one when captions are cut and
    // cannot be parted.
    const words = own.map(({ text, start, end }, index) => ({
      text: index === 0 && name ? `${name}: ${text}` : text,
      start: start + offset,
      end: end + offset,
    }))
    return [{ speaker, words }]
  })
}

/** The anchor that keeps a text at a point of the frame in every picture format. */
export function captionAnchorFromPoint(point: { x?: number; y?: number } | null | undefined) {
  const [x, y] = [point?.x, point?.y].map((value) =>
    typeof value === 'number' && !Number.isNaN(value) ? Math.min(1, Math.max(0, value)) : undefined,
  )
  if (x === undefined || y === undefined) return null
  const percent = (value: number) => Math.round(value * 1000) / 10
  // Measures from the nearer edges: x 0.2 and y 0.9 give left 20 and bottom 10. An x within 0.005
  // of the middle counts as centred and keeps margin 0.
  const anchor: ResponsiveAnchor = {
    anchorY: y <= 0.5 ? 'top' : 'bottom',
    marginY: percent(y <= 0.5 ? y : 1 - y),
    anchorX: Math.abs(x - 0.5) <= 0.005 ? 'center' : x < 0.5 ? 'left' : 'right',
    marginX: 0,
  }
  if (anchor.anchorX !== 'center') anchor.marginX = percent(x < 0.5 ? x : 1 - x)
  return anchor
}

function styleCaptionProps(props: ClipProps, style: SubtitleStyle): ClipProps {
  const { anchorY, marginY } =
    CAPTION_POSITIONS.find(({ id }) => id === style.position) ?? CAPTION_POSITIONS[0]
  // Later spreads win: defaults, the clip's own placement, the named position, then the point.
  // Without a full point the last one is null and adds nothing.
  const styled: ClipProps = {
    ...props,
    fontSize: style.fontSize ?? props.fontSize,
    color: style.color ?? props.color,
    // Three lines of large letters would be cut off at the edge of a square film.
    textFit: { ...props.textFit, autoSize: true },
    responsive: {
      ...DEFAULT_CAPTION_PLACEMENT,
      ...props.responsive,
      anchorY,
      marginY,
      ...captionAnchorFromPoint(style.at),
    },
  }
  if (style.fontFamily) styled.fontFamily = style.fontFamily
  if (style.bold !== undefined) styled.fontWeight = style.bold ? 700 : 400
  if (style.outline === false) styled.outlineWidth = 0
  else if (style.outline) {
    // Checked by type, because a width of 0 is a valid choice that a truth test would skip.
    if (typeof style.outline.width === 'number') styled.outlineWidth = style.outline.width
    if (style.outline.color) styled.outlineColor = style.outline.color
  }
  return styled
}

/** Captions that would flash by go, and none runs into the next. */
function dropCrowdedCues(clips: TimelineClip[]): TimelineClip[] {
  const sorted = clips.toSorted((a, b) => a.start - b.start)
  return sorted.flatMap((clip, index) => {
    const next = sorted[index + 1]
    if (!next) return [clip]
    const room = next.start - clip.start
    // With starts at 1.00, 1.03 and 2.00 the first goes, as it has only 0.03 s. The last caption
    // has no successor and stays.
    if (room < CROWDED_S) return []
    return [clip.duration > room ? { ...clip, duration: room } : clip]
  })
}

export function buildCaptionClips({
  style = {},
  batchId,
  language,
  ...lines
}: Lines & { batchId: string; language: string; style?: SubtitleStyle }): TimelineClip[] {
  const utterances = collectLineWords(lines)
  if (!utterances.length) return []
  // A key passed as undefined overwrites its default here, so the code that reads these values
  // needs fallbacks of its own.
  const full = { ...CAPTION_DEFAULTS, ...style }
  // Zero, NaN and undefined give 7; 0.4 and negative numbers end at 1.
  const wordsPerLine = full.wordsPerLine ? Math.max(1, Math.round(full.wordsPerLine)) : DEFAULT_WORDS_PER_LINE
  const words = utterances.flatMap((utterance) => utterance.words)
  // Passing the lines as utterances makes each begin a new caption, and isWritten keeps the case
  // of the text from being worked out anew. An empty batchId throws here.
  const clips = wordsToCaptionClips({ words, utterances, wordsPerLine, isWritten: true, batchId }).map(
    overlayToTextClip,
  )
  return dropCrowdedCues(
    clips.map((clip) => ({ ...clip, props: { ...styleCaptionProps(clip.props!, full), language } })),
  )
}

interface Title {
  title: string
  subtitle?: string
  batchId: string
  durationS?: number
}

/** The title card at the beginning of an episode. */
export function buildTitleClip({ title, subtitle = '', batchId, durationS = 3 }: Title): TimelineClip {
  // Blank parts drop out, so without a title the subtitle stands alone and names the clip, too.
  const lines = [title.trim(), subtitle.trim()].filter(Boolean)
  const text = lines.join('\n')
  return {
    id: `clip_title_${batchId}`,
    type: 'text',
    groupId: batchId,
    title: captionTitle(lines[0] ?? ''),
    start: 0,
    duration: Math.max(durationS, 1),
    props: {
      text,
      ...DEFAULT_CAPTION_STYLE,
      fontSize: subtitle.trim() ? 64 : 72,
      responsive: { ...DEFAULT_CAPTION_PLACEMENT, anchorY: 'center', marginY: 0 },
    },
  }
}
