import { newCaptionBatchId } from '@/common/captions'
import type { EditorAction } from '@/common/editing'
import { canvasOf, type EditorState } from '@/common/project'
import { captionClip } from './clip'
import { cuesOf, type Spoken } from './cues'
import { leftMargin } from './placement'
import type { CaptionRequest } from './request'
import { speakerColors, speakerEdges } from './speakers'
import { captionStyle } from './style'
import { captionsOf, layCaptions } from './track'

export { wordsOfAnalysis } from './analysisWords'
export { earlierCaptions } from './earlier'
export type { CaptionRequest, SpokenWord } from './request'
export { saidByVoices, unsaidCaptions } from './said'
export { areHidden } from './track'

interface Wish extends Omit<Spoken, 'request' | 'kept'> {
  request?: CaptionRequest
  runId: string
}

interface Captions {
  actions: EditorAction[]
  /** How many captions there are then. */
  cues: number
  /** How many captions of the user's stay in place of new ones. */
  keptOut: number
}

function leftAligned(request: CaptionRequest, state: EditorState) {
  const margin = leftMargin(request)
  if (margin === null) return {}
  const { width } = canvasOf(state)
  return {
    textAlign: 'left',
    textBoxWidth: Math.round(width * (1 - (2 * margin) / 100)),
    textFit: { fixed: true, autoWrap: false, autoSize: true },
  }
}

/** Turns what is said in a film into captions, in place of those that the same run has made before. */
export function captionActions({ state, wordsByMedia, request = {}, voiceMediaIds, runId }: Wish): Captions {
  const { old, kept } = captionsOf(state, runId)
  const { words, cues, keptOut } = cuesOf({ state, wordsByMedia, request, voiceMediaIds, kept })
  if (cues.length + keptOut === 0) return { actions: [], cues: 0, keptOut }
  const style = {
    request,
    look: { ...captionStyle(request), ...leftAligned(request, state) },
    colours: speakerColors(words, request.speaker_colors),
    edges: speakerEdges(words, request.speaker_colors, request.speaker_edges),
    groupId: newCaptionBatchId(),
    runId,
  }
  const clips = cues.map((cue, index) => captionClip(cue, index, state, style))
  return { actions: layCaptions(state, clips, old), cues: clips.length, keptOut }
}
