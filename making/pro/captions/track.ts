import { isForCaptions, languageOn, newCaptionTrack } from '@/common/captions'
import { actionWith, type EditorAction } from '@/common/editing'
import type { EditorState, TimelineClip, TimelineTrack } from '@/common/project'
import type { SpokenWord } from './request'

const isCaptionTrack = (track: TimelineTrack) => track.type === 'text' && isForCaptions(track)

const isFromFile = ({ clips }: TimelineTrack) => clips.some(({ captionData }) => captionData)

/** Whether somebody has hidden all captions but those of a file: they don't want to see new ones. */
export function areHidden({ tracks }: Pick<EditorState, 'tracks'>): boolean {
  const captions = tracks.filter(isCaptionTrack)
  return captions.some(({ hidden }) => hidden) && captions.every((one) => one.hidden || isFromFile(one))
}

/** Whether captions say in another language what is heard. */
export function areTranslated(track: TimelineTrack, words: readonly SpokenWord[]): boolean {
  const speaks = languageOn(track, words, words.find(({ language }) => language)?.language)
  // What somebody writes by hand may say more than is heard, files say the same.
  return speaks === 'other' || (speaks === 'seems other' && isFromFile(track))
}

/** Tracks of captions that are seen, as far as these say what is heard. */
export const spokenTracks = ({ tracks }: Pick<EditorState, 'tracks'>, words: readonly SpokenWord[]) =>
  tracks.filter((track) => isCaptionTrack(track) && !track.hidden && !areTranslated(track, words))

/** Edits that lay captions on the film's track for them, in place of the old ones. */
export function layCaptions(
  { tracks }: Pick<EditorState, 'tracks'>,
  spoken: readonly TimelineTrack[],
  clips: readonly TimelineClip[],
  old: readonly TimelineClip[],
): EditorAction[] {
  const present = spoken.find(({ locked }) => !locked)
  const clipIds = old.map(({ id }) => id)
  const laying = present
    ? clips.map((clip) => actionWith('ADD_CLIP_TO_TRACK', { trackId: present.id, clip }))
    : [actionWith('ADD_TRACK', { track: { ...newCaptionTrack(tracks), clips: [...clips] }, position: 0 })]
  return [
    ...(clipIds.length > 0 ? [actionWith('DELETE_SELECTED_CLIPS', { clipIds, forceRipple: false })] : []),
    ...(clips.length > 0 ? laying : []),
  ]
}
