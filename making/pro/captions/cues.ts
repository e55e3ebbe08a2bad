import { buildCaseMap, type CaptionCue, hasCapitalNouns, segmentCaptions } from '@/common/captions'
import { computeTracksDuration, type EditorState, holdsWords } from '@/common/project'
import { type CaptionRequest, numberIn, type WordsByMedia } from './request'
import { speakerColors, speakerRuns } from './speakers'
import { wordsOnTimeline } from './timeline'

export interface SpokenCue extends CaptionCue {
  speaker: string | null
}

/** So short nobody reads it. */
const SHORTEST_S = 0.05

/** No caption runs into the next one or beyond the film: it would land behind all others. */
function oneAfterAnother(cues: readonly SpokenCue[], filmEnd: number): SpokenCue[] {
  const sorted = cues.toSorted((a, b) => a.start - b.start)
  return sorted.flatMap((cue, index) => {
    const end = Math.min(cue.end, sorted[index + 1]?.start ?? filmEnd, filmEnd)
    return end - cue.start < SHORTEST_S ? [] : [{ ...cue, end }]
  })
}

export const linesOf = (wish: CaptionRequest) => {
  const [words, lines] = [numberIn(wish.words_per_line), numberIn(wish.lines)]
  return {
    wordsPerLine: Math.max(1, Math.round(words || 2)),
    lines: lines !== undefined && lines >= 2 ? Math.round(lines) : 1,
    charsPerLine: numberIn(wish.chars_per_line),
  }
}

interface Spoken {
  state: EditorState
  wordsByMedia: WordsByMedia
  request: CaptionRequest
  voiceMediaIds?: readonly string[] | null
}

/** What is said in the film, cut into captions. With colours for speakers, each holds words of one. */
export function cuesOf({ state, wordsByMedia, request, voiceMediaIds }: Spoken) {
  const { wordsPerLine, lines, charsPerLine } = linesOf(request)
  const words = wordsOnTimeline(state, wordsByMedia, { voiceMediaIds })
  const transcripts = [...new Set(wordsByMedia.values())].flat()
  const options = {
    caseMap: hasCapitalNouns(transcripts)
      ? null
      : buildCaseMap(transcripts, { titles: state.media.map(({ name }) => name) }),
    maxChars: charsPerLine && charsPerLine * lines,
    keepPunctuation: request.punctuation === true,
  }
  const runs = speakerColors(words, request.speaker_colors) ? speakerRuns(words) : [words]
  const cues = runs.flatMap((run) =>
    segmentCaptions(run, wordsPerLine * lines, options).map((cue) => ({
      ...cue,
      speaker: run[0]?.speaker ?? null,
    })),
  )
  const film = state.tracks.filter((track) => !holdsWords(track))
  return { words, cues: oneAfterAnother(cues, computeTracksDuration(film)) }
}
