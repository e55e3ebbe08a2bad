/*
 * Turns a job's reference and targets into chat attachments with a file path on this PC: a source
 * that has a path keeps it, and a link is loaded first.
 */
import type { StoredAttachment } from '@/making/chat/messages'
import type { RemoteSource } from '@/making/chat/remote'
import { loadLink } from '@/making/world/links'
import type { DeskJob } from './desk'

async function attachedFrom(
  slot: StoredAttachment['slot'],
  source: RemoteSource,
  signal: AbortSignal,
): Promise<StoredAttachment> {
  // Splits at both kinds of slash, so a Windows path yields its file name too.
  if ('path' in source)
    return { slot, fileName: source.name ?? source.path.split(/[\\/]/).at(-1)!, sourcePath: source.path }
  const quality = slot === 'reference' ? 'analysis' : 'best'
  const { fileName, path: sourcePath } = await loadLink(source.url, { quality }, signal)
  return { slot, fileName, sourcePath, sourceUrl: source.url }
}

/** The request's videos on this PC; links are followed here. */
export async function videosOf({ reference, targets }: DeskJob, signal: AbortSignal) {
  // Loaded one after another, reference first and targets in their order. The first failure
  // rejects the whole call, and later links are not loaded.
  const videos: StoredAttachment[] = []
  if (reference) videos.push(await attachedFrom('reference', reference, signal))
  for (const target of targets) videos.push(await attachedFrom('target', target, signal))
  return videos
}
