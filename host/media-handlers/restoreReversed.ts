import { copyFile } from 'node:fs/promises'
import { resolve } from 'node:path'
import { sleep } from '@/common/basics'
import { filePathOf } from '@/common/media'
import type { TimelineClip } from '@/common/project'
import { createSharedWork, messageOf, pathExists, replaceFile } from '@/host/ground'
import { isMarkedFile, reverseClip } from '@/host/media'
import { assetRegistry, readJournal, timelineManager } from '@/host/projects'

const COPY = /^(.+)[/\\]cache[/\\]reversed[/\\][^/\\]+(\.mp4|\.webm|\.m4a)$/

/** The clip that plays a copy, at any depth of a timeline. */
function findClip(timeline: unknown, path: string): TimelineClip | undefined {
  const found: TimelineClip[] = []
  JSON.stringify(timeline, function (this: TimelineClip, name, value) {
    if (name === 'reversedMediaPath' && typeof value === 'string' && resolve(filePathOf(value)) === path)
      found.push(this)
    return value
  })
  return found[0]
}

/** What somebody else turns in a shared session is shown at once, and reaches the disk a moment later. */
async function findOnDisk(project: string, path: string) {
  for (let tries = 0; tries < 6; tries++) {
    if (tries > 0) await sleep(500)
    const [journal, saved] = await Promise.all([
      readJournal(project).catch(() => null),
      timelineManager.loadTimeline(project),
    ])
    for (const timeline of [journal?.timeline, saved.success && saved.timeline]) {
      const clip = findClip(timeline, path)
      if (timeline && clip) return { clip, media: timeline.media }
    }
  }
  return null
}

async function restore(path: string): Promise<boolean> {
  const [, project, extension] = COPY.exec(path) ?? []
  if (!project || !(await pathExists(project))) return false
  const { clip, media } = (await findOnDisk(project, path)) ?? {}
  if (!clip?.mediaId || !clip.reversedSourceOut) return false
  const source = await assetRegistry.resolveAssetPath(project, clip.mediaId)
  if (!source.success) return false
  const mark = media?.find(({ id }) => id === clip.mediaId)?.fileMark
  // Another card in its place would bring other pictures.
  if (mark && !(await isMarkedFile(source.path, mark))) return false
  const { reversedSourceIn: inSec = 0, reversedSourceOut: outSec } = clip
  const options = { inSec, outSec, hasVideo: extension !== '.m4a' }
  const { outputPath } = await reverseClip(`restore ${path}`, source.path, options, project)
  // Of a project that lay elsewhere, the copy has another name now.
  if (outputPath !== path) await replaceFile(path, (part) => copyFile(outputPath, part))
  return true
}

const shared = createSharedWork<boolean, never>()

/** Makes a clip's copy that plays backwards anew: people empty the folder of a cache, and sync leaves it out. */
export async function restoreReversed(address: string): Promise<boolean> {
  const path = resolve(address)
  if (!COPY.test(path)) return false
  return shared(path, () => restore(path)).catch((error) => {
    console.warn(`[reverse] ${path} could not be made again:`, messageOf(error))
    return false
  })
}
