import type { ResponsivePlacement } from '@/common/frame'
import type { ClipProps, TimelineClip } from '@/common/project'
import { buildCaseMap } from './caseMap'
import { type CaptionCue, type CaptionWord, segmentCaptions } from './segment'
import { captionTitle } from './title'

export const DEFAULT_CAPTION_STYLE = Object.freeze({
  fontFamily: 'Arial',
  fontSize: 48,
  fontWeight: 700,
  color: '#ffffff',
  backgroundColor: 'transparent',
  textAlign: 'center',
  // Upright films are narrow.
  textFit: { fixed: false, autoWrap: true, autoSize: false },
  outlineWidth: 3,
  outlineColor: '#000000',
  outlineOpacity: 100,
  paintOrder: 'stroke fill',
  shadowEnabled: true,
  shadowColor: '#000000',
  shadowOpacity: 80,
  shadowBlur: 6,
  shadowX: 2,
  shadowY: 3,
})

/** Where a text hangs in the frame; margins in percent from the anchored edge. */
export type ResponsiveAnchor = Required<Omit<ResponsivePlacement, 'relativeTo' | 'isFitted' | 'gaveWay'>>

export const DEFAULT_CAPTION_PLACEMENT: Readonly<ResponsiveAnchor> = Object.freeze({
  anchorY: 'bottom',
  marginY: 14,
  anchorX: 'center',
  marginX: 0,
})

export const DEFAULT_WORD_ANIM = Object.freeze({ type: 'fade', durationS: 0 })

/** A caption in the form that the editing backend's recipes have for texts. */
interface CaptionOverlay {
  id: string
  content: string
  start_time: number
  end_time: number
  position: { x: number; y: number }
  bounding_box: { x1: number; y1: number; x2: number; y2: number }
  style: Record<string, unknown>
  animation: { in: string; out: string; in_duration: number; out_duration: number }
  confidence: number
  kind: 'caption'
  group_id: string
  props: ClipProps
}

/** Ties the captions of one run together. */
export const newCaptionBatchId = () =>
  Array.from({ length: 12 }, () => Math.floor(Math.random() * 36).toString(36)).join('')

const toOverlay = (cue: CaptionCue, index: number, batchId: string): CaptionOverlay => ({
  id: `cap_${batchId}_${String(index).padStart(4, '0')}`,
  content: cue.text,
  start_time: cue.start,
  end_time: cue.end,
  position: { x: 0.5, y: 0.9 },
  bounding_box: { x1: 0.05, y1: 0.82, x2: 0.95, y2: 0.98 },
  style: {
    estimated_font_size: 'large',
    color: '#ffffff',
    has_stroke: true,
    stroke_color: '#000000',
    has_background: false,
  },
  animation: { in: 'none', out: 'none', in_duration: 0, out_duration: 0 },
  confidence: 1,
  kind: 'caption',
  group_id: batchId,
  props: {
    text: cue.text,
    ...DEFAULT_CAPTION_STYLE,
    responsive: { ...DEFAULT_CAPTION_PLACEMENT },
    wordTimes: cue.wordTimes,
    wordAnim: { ...DEFAULT_WORD_ANIM },
  },
})

/** Times in milliseconds, as transcription services give them. */
export interface TranscriptWord {
  text: string
  start: number
  end: number
}

export interface Transcript {
  words?: TranscriptWord[] | null
  /** What one speaker said in one go; each begins a new caption. */
  utterances?: { words: TranscriptWord[] }[] | null
  wordsPerLine?: number
  /** The words stand as somebody wrote them, and not as they were heard. */
  isWritten?: boolean
}

/** What is said in one go, each time; all of it where nobody has told speakers apart. */
export const utterancesOf = ({ words, utterances }: Transcript): { words: TranscriptWord[] }[] =>
  utterances?.length ? utterances : [{ words: words ?? [] }]

export function wordsToCaptionClips(transcript: Transcript & { batchId: string }): CaptionOverlay[] {
  const { utterances, wordsPerLine, isWritten, batchId } = transcript
  if (!batchId) throw new Error('wordsToCaptionClips: batchId is required')
  const spoken: CaptionWord[] = utterancesOf(transcript).flatMap((utterance) =>
    (utterance.words ?? []).map(({ text, start, end }, index) => ({
      text,
      start: start / 1000,
      end: end / 1000,
      breakBefore: Boolean(utterances?.length) && index === 0,
    })),
  )
  const caseMap = isWritten ? null : buildCaseMap(spoken)
  return segmentCaptions(spoken, wordsPerLine, { caseMap }).map((cue, index) =>
    toOverlay(cue, index, batchId),
  )
}

export const overlayToTextClip = (overlay: CaptionOverlay): TimelineClip => ({
  id: overlay.id,
  type: 'text',
  isCaption: true,
  groupId: overlay.group_id,
  title: captionTitle(overlay.content),
  start: overlay.start_time,
  duration: overlay.end_time - overlay.start_time,
  props: overlay.props,
})
