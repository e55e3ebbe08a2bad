import { generateId } from '@/common/basics'
import { emptyTrack, type TimelineClip, type TimelineTrack } from '@/common/project'

const isNamedForCaptions = ({ name }: Pick<TimelineTrack, 'name'>) => /^untertitel\b/i.test(name)

/**
 * Whether a text says what is spoken, so that viewers may want it elsewhere than in the picture. Older projects tell
 * it by the id alone; words that appear one by one are any title's.
 */
export const isCaption = ({ id, captionData, isCaption }: TimelineClip) =>
  Boolean(captionData || isCaption || id?.startsWith('cap_'))

/** Titles belong elsewhere: what lies here goes into caption files, and comes and goes with them. */
export const isForCaptions = (track: Pick<TimelineTrack, 'name' | 'clips'>) =>
  isNamedForCaptions(track) || track.clips.some(({ captionData }) => captionData)

export function newCaptionTrack(tracks: readonly Pick<TimelineTrack, 'name'>[]): TimelineTrack {
  const count = tracks.filter(isNamedForCaptions).length
  const name = count > 0 ? `Untertitel ${count + 1}` : 'Untertitel'
  return emptyTrack({ id: generateId('text_sub'), name, type: 'text' })
}
