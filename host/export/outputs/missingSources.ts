import { basename, isAbsolute } from 'node:path'
import { filePathOf } from '@/common/media'
import {
  clipEnd,
  type ExportMedia,
  type ExportTimelinePayload,
  type MediaItem,
  type TimelineClip,
} from '@/common/project'
import { type ActiveClip, picturesInside, type Timeline, visibleClipsAt } from '@/common/timeline'
import { pathExists } from '@/host/ground'
import { isMarkedFile } from '@/host/media'
import { restoreReversed } from '@/host/media-handlers'
import { ShownError } from '../messages/failures'

const SHORTEST_S = 0.04

const filesAt = (places: readonly unknown[]) =>
  places.filter((place): place is string => typeof place === 'string' && place !== '').map(filePathOf)

/** Answers the first of some files when none of them is there. */
async function firstIfGone(files: readonly string[]): Promise<string | null> {
  if (files.length === 0 || !files.every((file) => isAbsolute(file))) return null
  for (const file of files) if (await pathExists(file)) return null
  return files[0]!
}

/** Why a film would get something else than its timeline shows: another card lies in the place of the one that was cut. */
async function replacement({ name, path, url, fileMark }: Partial<ExportMedia> = {}): Promise<string | null> {
  const file = filePathOf(path || url)
  if (!fileMark || (await isMarkedFile(file, fileMark).catch(() => true))) return null
  return `„${name || basename(file)}“ ist nicht mehr die Datei, mit der geschnitten wurde: Öffne „Medien neu verknüpfen“ und übernimm die neue Datei, oder verknüpfe die richtige.`
}

/** Why a clip's picture can't be drawn; null when its file is there or can be made again. */
async function trouble(clip: TimelineClip, media?: MediaItem): Promise<string | null> {
  const source = [media?.url, media?.path, media?.displayUrl, clip.url, clip.path]
  const copy = clip.isReversed ? await firstIfGone(filesAt([clip.reversedMediaPath])) : null
  if (clip.isReversed && clip.reversedMediaPath && (!copy || (await restoreReversed(copy)))) return null
  const gone = await firstIfGone(filesAt(source))
  // Copies in a project have names of their own that nobody knows.
  const name = media?.name || basename(gone ?? filePathOf(media?.path || media?.url))
  const title = clip.title || name
  if (gone) return `„${name}“ fehlt: Verbinde die Datei neu oder nimm „${title}“ aus dem Film.`
  const other = await replacement(media)
  if (other) return other
  return copy && `Von „${title}“ fehlt, was rückwärts läuft: Schalte „Rückwärts“ aus und wieder ein.`
}

/** What a film draws of its clips, also inside of compositions. */
const drawnIds = (clips: readonly ActiveClip[]): string[] =>
  clips.flatMap(({ id, guideLayer, nested = [], beside = [] }) =>
    guideLayer ? [] : [id, ...drawnIds(beside), ...nested.flatMap((picture) => drawnIds(picture.clips))],
  )

/** Refuses a film that can't show one of its clips: otherwise that would turn out when it is half drawn. */
export async function expectPictures(payload: ExportTimelinePayload): Promise<void> {
  const { tracks, media, editorState, startSec, endSec } = payload
  const mediaById = new Map((media as MediaItem[]).map((item) => [item.id, item]))
  const { trackControls, compositions = [] } = editorState
  const timeline: Timeline = { tracks, trackControls, compositions, mediaById }
  for (const clip of tracks.flatMap(({ clips }) => clips)) {
    const [from, to] = [Math.max(clip.start, startSec), Math.min(clipEnd(clip), endSec)]
    if (from >= to) continue
    const heard = clip.type === 'audio' && !clip.disabled && mediaById.get(clip.mediaId ?? '')
    const other = heard ? await replacement(heard) : null
    if (other) throw new ShownError(other, 'ENCODE_FAILED')
    const isPicture = clip.type === 'video' || clip.type === 'image'
    const pictures = isPicture ? [clip] : picturesInside(clip, compositions).map((inner) => inner.clip)
    for (const picture of pictures) {
      const reason = await trouble(picture, mediaById.get(picture.mediaId ?? ''))
      if (!reason) continue
      // When one inside runs depends on the speed of what is around it.
      const looks = isPicture ? 1 : Math.ceil((to - from) / Math.max(SHORTEST_S, picture.duration / 4))
      for (let look = 0.5; look < looks; look++) {
        const time = from + ((to - from) * look) / looks
        if (drawnIds(visibleClipsAt(timeline, time)).includes(picture.id))
          throw new ShownError(reason, 'ENCODE_FAILED')
      }
    }
  }
}
