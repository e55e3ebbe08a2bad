import { clipVolumeAt, isTrackMuted } from '@/common/audio'
import { isSentenceEnd } from '@/common/captions'
import { type EditorState, isRemapped, type TimelineClip, type TimelineTrack } from '@/common/project'
import { clipWays } from '@/common/speed'
import { clipWindow } from '@/common/timeline'
import { wordsLookup } from './lookup'
import type { SpokenWord, WordsByMedia } from './request'

/** What stands still or runs backwards says nothing that could be read along. */
const isSpeech = (clip: TimelineClip) =>
  !clip.disabled &&
  !clip.isReversed &&
  !clip.isFreezeFrame &&
  clip.freezeSourceTime === undefined &&
  !isRemapped(clip)

const letters = (text: string) => text.toLowerCase().replace(/[^\p{L}\d'’]/gu, '')
const lengthOf = ({ start, end }: SpokenWord) => Math.max(0.001, end - start)

/** The same talk heard on two clips is written once. */
function withoutEchoes(words: readonly SpokenWord[]): SpokenWord[] {
  const kept: SpokenWord[] = []
  for (const word of words) {
    const last = kept.at(-1)
    const overlap = last ? Math.min(last.end, word.end) - Math.max(last.start, word.start) : 0
    const isEcho =
      last !== undefined &&
      letters(word.text) !== '' &&
      letters(word.text) === letters(last.text) &&
      overlap >= Math.min(lengthOf(last), lengthOf(word)) / 2
    if (isEcho) last.end = Math.max(last.end, word.end)
    else kept.push({ ...word })
  }
  return kept
}

/** What is said in the film, at its time there. Sounds count where they are of one of the voices' media. */
export function wordsOnTimeline(
  state: Pick<EditorState, 'tracks' | 'media' | 'trackControls'>,
  wordsByMedia: WordsByMedia,
  { voiceMediaIds }: { voiceMediaIds?: readonly string[] | null } = {},
): SpokenWord[] {
  const wordsOf = wordsLookup(state, wordsByMedia)
  const lengths = new Map(state.media.map(({ id, duration }) => [id, duration]))
  // The sound of a video may lie below it as a clip of its own.
  const isVoice = ({ mediaId, linkedVideoClipId }: TimelineClip) =>
    linkedVideoClipId !== undefined || Boolean(voiceMediaIds?.includes(mediaId ?? ''))
  const isHeard = ({ type }: TimelineTrack, clip: TimelineClip) =>
    type === 'video' ? clip.type === 'video' : type === 'audio' && clip.type === 'audio' && isVoice(clip)

  const words = state.tracks
    .filter((track) => !track.hidden && !isTrackMuted(track, state.trackControls))
    .flatMap((track) => track.clips.filter((clip) => isHeard(track, clip) && isSpeech(clip)))
    .flatMap((clip) => {
      const window = clipWindow(clip, lengths.get(clip.mediaId ?? ''))
      if (!window) return []
      const { toClip } = clipWays(clip)
      return wordsOf(clip).flatMap((word, index, all) => {
        if (word.start < window.start || word.start >= window.end) return []
        const sentenceStart = index === 0 || isSentenceEnd(all[index - 1]!.text)
        const [start, end] = [toClip(word.start), toClip(Math.min(word.end, window.end))]
        if (clipVolumeAt(clip, (start + end) / 2) === 0) return []
        return [{ ...word, start: clip.start + start, end: clip.start + end, sentenceStart }]
      })
    })
  return withoutEchoes(words.sort((a, b) => a.start - b.start))
}
