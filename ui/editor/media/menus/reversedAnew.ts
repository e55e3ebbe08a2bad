import { copiedOf, type OtherFile } from '@/common/editing'
import { clipsOfFilm, type EditorState, type MediaItem } from '@/common/project'
import { globalToast } from '@/ui/shell/toast'

/**
 * Makes the copies anew that clips play of a medium to run backwards, as its other file shows it; answers them by the
 * places of the old ones. Where that fails, a clip keeps the copy that it has.
 */
export async function reversedAnew(
  state: EditorState,
  { id: mediaId, hasAudio }: MediaItem,
  file: OtherFile,
  folder: string,
): Promise<Record<string, string>> {
  const played = new Map(
    clipsOfFilm(state)
      .flatMap((clip) => (clip.renderedFrom ? [clip, clip.renderedFrom] : [clip]))
      .filter((clip) => clip.mediaId === mediaId && clip.isReversed && clip.reversedSourceOut)
      .map((clip) => [clip.reversedMediaPath, clip]),
  )
  const copies: Record<string, string> = {}
  for (const [old, clip] of played) {
    if (!old) continue
    const { from: inSec, to: outSec } = copiedOf(clip, file)
    const options = { inSec, outSec, hasAudio: hasAudio !== false }
    const made = await globalThis
      .desktopApi!.reverseClip.process(`reverse-${old}`, file.path, options, folder)
      .catch((error: Error) => {
        console.warn(`[reverse] ${old} stays as it was:`, error.message)
        globalToast.warning(`Ein rückwärts laufender Clip zeigt noch die alte Fassung: ${error.message}`)
      })
    if (made) copies[old] = made.outputPath
  }
  return copies
}
