import { join } from 'node:path'
import { toLocalMediaUrl } from '@/common/media/address'
import type { ExportTimelinePayload } from '@/common/project'
import { exportedClips, movesWithSound, soundSpans } from '@/common/timeline'
import { messageOf } from '@/host/ground'
import { mixTimelineAudio } from '@/host/media'

/** Fine enough for voices, and small. */
const FORMAT = { sampleRate: 16_000, channels: 1, withoutMissing: true }

/**
 * Writes what a film sounds like into a folder if pictures of it move with that, for the pages that draw them. What can't be
 * heard there stands still: a film must not fail for it.
 */
export async function soundForPictures(
  payload: ExportTimelinePayload,
  folder: string,
  log: (message: string) => void,
): Promise<Pick<ExportTimelinePayload, 'soundAddress'>> {
  if (!exportedClips(payload).some(movesWithSound)) return {}
  const { tracks, editorState, media, startSec, endSec } = payload
  const mediaById = new Map(media.map((item) => [item.id, item]))
  const spans = soundSpans({ ...editorState, tracks, mediaById }, startSec, endSec)
  if (spans.length === 0) return {}
  const path = join(folder, 'pictures.wav')
  try {
    await mixTimelineAudio(spans, path, FORMAT)
    return { soundAddress: toLocalMediaUrl(path)! }
  } catch (error) {
    log(`pictures that move with the sound hear nothing (${messageOf(error)})`)
    return {}
  }
}
