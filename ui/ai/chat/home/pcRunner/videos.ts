import { desktop } from '@/host/bridge'
import type { StoredAttachment } from '@/making/chat/messages'
import type { RemoteSource } from '@/making/chat/remote'
import type { DeskJob } from './desk'

async function attachedFrom(slot: StoredAttachment['slot'], source: RemoteSource): Promise<StoredAttachment> {
  if ('path' in source)
    return { slot, fileName: source.name ?? source.path.split(/[\\/]/).at(-1)!, sourcePath: source.path }
  const quality = slot === 'reference' ? 'analysis' : 'best'
  const loaded = await desktop().link.download(source.url, { jobId: crypto.randomUUID(), quality })
  if (!loaded.success) throw new Error(loaded.error || 'Das Video konnte nicht geladen werden.')
  return { slot, fileName: loaded.fileName, sourcePath: loaded.path, sourceUrl: source.url }
}

/** The request's videos on this PC; links are followed here. */
export async function videosOf({ reference, targets }: DeskJob): Promise<StoredAttachment[]> {
  const videos: StoredAttachment[] = []
  if (reference) videos.push(await attachedFrom('reference', reference))
  for (const target of targets) videos.push(await attachedFrom('target', target))
  return videos
}
