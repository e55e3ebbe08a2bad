import { clamp, inCapitals } from '@/common/basics'
import { captionTitle, DEFAULT_WORD_ANIM } from '@/common/captions'
import type { ClipProps, EditorState, TimelineClip } from '@/common/project'
import { linesOf, type SpokenCue } from './cues'
import { cueOverLines } from './lines'
import { placementOf } from './placement'
import { type CaptionRequest, colourIn, numberIn } from './request'
import { rowFor } from './rows'
import type { ColourOf } from './speakers'
import { keyWordStyles, styledCue, styledCueHeight } from './words'

const DEFAULT_SIZE = 48

export const wordTimesFor = ({ wordTimes }: SpokenCue, { words_together }: CaptionRequest): number[] =>
  words_together ? wordTimes.map(() => 0) : [...wordTimes]

export function wordAnimFor(wish: CaptionRequest): Record<string, unknown> {
  const durationS = numberIn(wish.pop_s) ?? 0
  if (!(durationS > 0)) return { ...(wish.word_anim ?? DEFAULT_WORD_ANIM) }
  return {
    type: 'pop',
    durationS,
    fromScale: clamp((numberIn(wish.pop_from_pct) ?? 85) / 100, 0.1, 1),
    easing: (numberIn(wish.pop_over_pct) ?? 0) > 102 ? 'back-out' : 'ease-out',
  }
}

function activityOf(cue: SpokenCue, wish: CaptionRequest): ClipProps {
  const color = colourIn(wish.active_word_color)
  const bg = colourIn(wish.active_word_box)
  const after = colourIn(wish.unsaid_word_color)
  const weight = Math.round(numberIn(wish.rest_line_weight) ?? 0)
  const rest = weight > 0 ? weight : undefined
  if (!color && !bg && !after && !rest)
    return { wordTimes: wordTimesFor(cue, wish), wordAnim: wordAnimFor(wish) }
  const look = { ...(color && { color }), ...(bg && { bg }), ...(rest && { restWeight: rest }) }
  return { wordActive: { ...look, ...(after && { after }), times: [...cue.wordTimes] } }
}

function edgeOf(edge: string | undefined, look: ClipProps): ClipProps {
  if (!edge) return {}
  const width = Math.max(2, Math.round((look.fontSize || DEFAULT_SIZE) * 0.06))
  return {
    outlineColor: edge,
    ...(!(Number(look.outlineWidth) > 0) && { outlineWidth: width }),
    ...(look.shadowEnabled === true && { shadowColor: edge }),
  }
}

interface Style {
  request: CaptionRequest
  look: ClipProps
  colours: ColourOf | null
  edges: ColourOf | null
  groupId: string
  runId: string
  language?: string
}

export function captionClip(
  cue: SpokenCue,
  index: number,
  state: Pick<EditorState, 'tracks'>,
  { request, look, colours, edges, groupId, runId, language }: Style,
): TimelineClip {
  const { wordsPerLine, lines, charsPerLine } = linesOf(request)
  const said = request.uppercase ? inCapitals(cue.text, language) : cue.text
  const styled = styledCue(said, index, request.word_styles)
  const text = styled?.text ?? cueOverLines(said, wordsPerLine, lines, charsPerLine)
  const height = (styled && styledCueHeight(index, request.word_styles)) ?? rowFor(cue, request.rows, state)
  const color = colours?.(cue.speaker)

  const key = colourIn(request.key_word_color)
  const keyLook = {
    color: key?.toLowerCase() === String(look.outlineColor).toLowerCase() ? undefined : key,
    bg: colourIn(request.key_word_box),
  }
  const outlineColor = look.outlineColor as string | undefined
  const count = Math.round(numberIn(request.key_words_per_cue) ?? 1)
  const wordStyles =
    styled?.wordStyles ??
    (keyLook.color || keyLook.bg
      ? keyWordStyles(text, count, {
          ...(keyLook.color && { color: keyLook.color }),
          ...(keyLook.bg && { bg: keyLook.bg }),
          ...(outlineColor && { outlineColor }),
        })
      : [])
  return {
    id: `cap_${groupId}_${String(index).padStart(4, '0')}`,
    type: 'text',
    runId,
    groupId,
    title: captionTitle(cue.text),
    start: cue.start,
    duration: cue.end - cue.start,
    props: {
      text,
      ...look,
      responsive: placementOf(request, height),
      ...(color && { color }),
      ...edgeOf(request.no_outline ? undefined : edges?.(cue.speaker), look),
      ...activityOf(cue, request),
      ...(wordStyles.length > 0 && { wordStyles }),
    },
  }
}
