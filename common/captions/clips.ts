import type { TimelineClip, TimelineTrack } from '@/common/project'

const CAPTION_TRACK = /untertitel/i

/** Captions have their words in a record of their own, or stand on a track that is named after them. */
export const isCaption = (
  { type, name }: Pick<TimelineTrack, 'type' | 'name'>,
  clip: Pick<TimelineClip, 'type' | 'captionData'>,
): boolean =>
  Boolean(clip.captionData) || (clip.type === 'text' && (type === 'caption' || CAPTION_TRACK.test(name)))

/** The tracks as a film shows them whose captions are told elsewhere. */
export const withoutCaptions = (tracks: readonly TimelineTrack[]): TimelineTrack[] =>
  tracks.map((track) => {
    const clips = track.clips.filter((clip) => !isCaption(track, clip))
    return clips.length === track.clips.length ? track : { ...track, clips }
  })
