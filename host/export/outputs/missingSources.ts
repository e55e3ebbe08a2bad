import { basename, isAbsolute } from 'node:path'
import { filePathOf } from '@/common/media'
import { clipEnd, type ExportTimelinePayload, type MediaItem, type TimelineClip } from '@/common/project'
import { type Timeline, visibleClipsAt } from '@/common/timeline'
import { pathExists } from '@/host/ground'
import { restoreReversed } from '@/host/media-handlers'
import { ShownError } from '../messages/failures'

const filesAt = (places: readonly unknown[]) =>
  places.filter((place): place is string => typeof place === 'string' && place !== '').map(filePathOf)

/** Answers the first of some files when none of them is there. */
async function firstIfGone(files: readonly string[]): Promise<string | null> {
  if (files.length === 0 || !files.every((file) => isAbsolute(file))) return null
  for (const file of files) if (await pathExists(file)) return null
  return files[0]!
}

/** Why a clip's picture can't be drawn; null when its file is there or can be made again. */
async function trouble(clip: TimelineClip, media?: MediaItem): Promise<string | null> {
  const source = [media?.url, media?.path, media?.displayUrl, clip.url, clip.path]
  const copy = clip.isReversed ? await firstIfGone(filesAt([clip.reversedMediaPath])) : null
  if (clip.isReversed && clip.reversedMediaPath && (!copy || (await restoreReversed(copy)))) return null
  const gone = await firstIfGone(filesAt(source))
  const title = clip.title || basename(gone ?? filePathOf(media?.path || media?.url))
  if (gone) return `„${basename(gone)}“ fehlt: Verbinde die Datei neu oder nimm „${title}“ aus dem Film.`
  return copy && `Von „${title}“ fehlt, was rückwärts läuft: Schalte „Rückwärts“ aus und wieder ein.`
}

/** Refuses a film that can't show one of its clips: otherwise that would turn out when it is half drawn. */
export async function expectPictures({
  tracks,
  media,
  editorState,
  startSec,
  endSec,
}: ExportTimelinePayload): Promise<void> {
  const mediaById = new Map((media as MediaItem[]).map((item) => [item.id, item]))
  const { trackControls, compositions } = editorState
  const timeline: Timeline = { tracks, trackControls, compositions, mediaById }
  for (const clip of tracks.flatMap(({ clips }) => clips)) {
    if (clip.type !== 'video' && clip.type !== 'image') continue
    const [from, to] = [Math.max(clip.start, startSec), Math.min(clipEnd(clip), endSec)]
    if (from >= to) continue
    const reason = await trouble(clip, mediaById.get(clip.mediaId ?? ''))
    const isSeen = () =>
      visibleClipsAt(timeline, (from + to) / 2).some(({ id, guideLayer }) => id === clip.id && !guideLayer)
    if (reason && isSeen()) throw new ShownError(reason, 'ENCODE_FAILED')
  }
}
