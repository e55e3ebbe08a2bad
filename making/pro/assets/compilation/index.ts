import { realWebSearchDeps } from '@/making/research'
import type { CompilationDeps } from './find'

export { type CompilationDeps, type FoundClip, fetchCompilationClips, type MissingClip } from './find'
export { clipName, compilationNote } from './note'

/** What the search needs of this computer; raised when some of it is missing. */
export function realCompilationDeps(): CompilationDeps {
  const { youtube, subtitles, askText, downloadSection } = realWebSearchDeps()
  if (!youtube || !subtitles || !askText || !downloadSection)
    throw new Error('Die Clip-Suche braucht die Desktop-App (YouTube-Suche, Untertitel, Gemma).')
  return { youtube, subtitles, askText, downloadSection }
}
