import { generateId } from '@/common/basics'
import { emptyTrack, type TimelineTrack } from '@/common/project'

/** A track of their own for captions, beside those that are there. */
export function newCaptionTrack(tracks: readonly Pick<TimelineTrack, 'name'>[]): TimelineTrack {
  const count = tracks.filter(({ name }) => /^untertitel\b/i.test(name)).length
  const name = count > 0 ? `Untertitel ${count + 1}` : 'Untertitel'
  return emptyTrack({ id: generateId('text_sub'), name, type: 'text' })
}
