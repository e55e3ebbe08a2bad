import { orThrow } from '@/common/results'
import { desktop } from '@/host/bridge'
import { realWebSearchDeps } from '@/making/research'
import type { CompilationDeps } from './find'

export { type FoundClip, fetchCompilationClips } from './find'
export { clipName, compilationNote } from './note'

/** What the search needs of this computer; raised when some of it is missing. */
export function realCompilationDeps(): CompilationDeps {
  const { youtube, subtitles, askText, downloadSection } = realWebSearchDeps()
  if (!youtube || !subtitles || !askText || !downloadSection)
    throw new Error('Die Clip-Suche braucht die Desktop-App (YouTube-Suche, Untertitel, Gemma).')
  return {
    youtube,
    // Elsewhere they only help; here nothing can be chosen without them.
    subtitles: async (link) => orThrow(await desktop().webSearch.subtitles(link, { needed: true })).vtt,
    askText,
    downloadSection,
  }
}
