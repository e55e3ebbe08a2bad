import { generateId, searchable } from '@/common/basics'
import { emptyTrack, type TimelineClip, type TimelineTrack } from '@/common/project'
import { textOf } from '../text/words'
import { wordsIn } from '../text/wordTimes'

const isNamedForCaptions = ({ name }: Pick<TimelineTrack, 'name'>) => /untertitel/i.test(name)

/**
 * Whether a text says what is spoken, so that viewers may want it elsewhere than in the picture. Older projects tell
 * it by the id alone; words that appear one by one are any title's.
 */
export const isCaption = ({ id, captionData, isCaption }: TimelineClip) =>
  Boolean(captionData || isCaption || id?.startsWith('cap_'))

/** Whether a caption was made from what somebody says; copies only know what was heard. */
export const isFromSpeech = ({ id, props }: TimelineClip) =>
  id.startsWith('cap_') || props?.heardText !== undefined

/** The group that a clip is chosen and moved with. Captions only know by theirs which of them were made together. */
export const groupIdOf = (clip: TimelineClip | undefined) =>
  clip?.groupId && !isCaption(clip) ? clip.groupId : undefined

/** Titles belong elsewhere: what lies here goes into caption files, and comes and goes with them. */
export const isForCaptions = (track: Pick<TimelineTrack, 'name' | 'clips'>) =>
  isNamedForCaptions(track) || track.clips.filter(isCaption).length > track.clips.length / 2

/** What a track has of captions: all its texts where it is for them. */
export function captionsOn(track: Pick<TimelineTrack, 'name' | 'clips'>): TimelineClip[] {
  const isForAll = isForCaptions(track)
  return track.clips.filter((clip) => isCaption(clip) || (isForAll && clip.type === 'text'))
}

/** Whether a caption stands at the top of the picture, as those of a second language do. */
export const isAtTop = ({ captionData, props }: TimelineClip) =>
  (captionData ? captionData.style?.position : props?.responsive?.anchorY) === 'top'

/** In which language a caption is written, as a code such as "de"; unknown for those of earlier versions. */
export const captionLanguage = ({ captionData, props }: TimelineClip): string | undefined =>
  captionData?.language ?? props?.language

/** The language of most captions on a track. */
export function languageOfTrack(track: Pick<TimelineTrack, 'name' | 'clips'>): string | undefined {
  const all = captionsOn(track).map((clip) => captionLanguage(clip)?.toLowerCase())
  return all.find((one) => one && 2 * all.filter((other) => other === one).length >= all.length)
}

/** The same words are heard and written a little otherwise each time. */
export const asHeard = (text: unknown) => searchable(String(text ?? '')).replace(/[^\p{L}\p{N}\s]/gu, '')

const codeOf = (language: string) => language.toLowerCase().split(/[-_]/)[0]

/** Of the words of captions in the same language at least so many are heard, however much was cut since. */
const KNOWN_WORDS = 0.3

/** Whether the captions of a track say what is heard, or the same in another language. */
export function languageOn(
  track: Pick<TimelineTrack, 'name' | 'clips'>,
  words: readonly { text: string }[],
  language?: string,
) {
  const named = languageOfTrack(track)
  if (named && language) return codeOf(named) === codeOf(language) ? 'same' : 'other'
  const heard = new Set(words.flatMap(({ text }) => wordsIn(asHeard(text))))
  const written = track.clips.flatMap((clip) => wordsIn(asHeard(textOf(clip))))
  const known = written.filter((word) => heard.has(word)).length
  return heard.size === 0 || known >= written.length * KNOWN_WORDS ? 'same' : 'seems other'
}

export function newCaptionTrack(tracks: readonly Pick<TimelineTrack, 'name'>[]): TimelineTrack {
  const count = tracks.filter(isNamedForCaptions).length
  const name = count > 0 ? `Untertitel ${count + 1}` : 'Untertitel'
  return emptyTrack({ id: generateId('text_sub'), name, type: 'text' })
}
