/*
 * Loads a run's videos again from their links in the wanted language and puts the new files in the
 * places of the old. Reference and targets go one after another, and a video without a link, or
 * one that fails to load, keeps its present file. A count of 0 fetched thus means that the files
 * are the same as before. Only a stop ends the whole.
 */
import { messageOf } from '@/common/basics'
import { desktop } from '@/host/bridge'
import type { ProFile } from '@/making/runs'
import { loadLink } from '@/making/world/links'
import { isStop, type RunChat } from '../progress'
import type { SourceUrls } from './files'

async function load(
  url: string,
  quality: 'best' | 'analysis',
  language: string,
  signal: AbortSignal,
): Promise<ProFile> {
  const { path, fileName: name } = await loadLink(url, { quality, language }, signal)
  const facts = await desktop().fs.stat(path)
  // A file whose size cannot be read counts as not loaded; the throw lets the caller fall back to
  // the present one.
  if (!facts.success) throw new Error(facts.error)
  return { name, path, size: facts.size }
}

/** Loads videos that came from links again, with the sound that the user wants to hear. */
export async function fetchInSoundLanguage(
  { reference, targets }: { reference: ProFile | null; targets: readonly ProFile[] },
  { urls, language, chat }: { urls: SourceUrls; language: string; chat: RunChat },
): Promise<{ reference: ProFile | null; targets: readonly ProFile[]; fetched: number }> {
  let fetched = 0
  async function inLanguage<File extends ProFile | null>(
    file: File,
    url: string | null | undefined,
    quality: 'best' | 'analysis',
  ): Promise<File | ProFile> {
    if (!url) return file
    chat.label(`Ton auf ${language}: „${file?.name || 'Video'}“ wird in dieser Sprache geladen …`)
    try {
      const loaded = await load(url, quality, language, chat.signal)
      fetched++
      return loaded
    } catch (error) {
      // Has to come before the fallback, or a stopped run would go on to the next video.
      if (isStop(error, chat.signal)) throw error
      console.warn('[ProPipeline] not loaded in', language, messageOf(error))
      return file
    }
  }
  const other = await inLanguage(reference, urls.reference, 'best')
  const others: ProFile[] = []
  for (const [index, target] of targets.entries())
    others.push(await inLanguage(target, urls.targets[index], 'analysis'))
  chat.label('')
  return { reference: other, targets: others, fetched }
}
