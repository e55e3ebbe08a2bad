/*
 * Switches a clip between forwards and backwards. Switching on has a reversed copy made first,
 * with progress and a way to cancel, and changes the clip only once that copy is there; switching
 * off just sends the flag.
 */
import { sleep } from '@/common/basics'
import { filePathOf } from '@/common/media/address'
import { mediumOf } from '@/common/project'
import { CheckRow, reversedCopy, whileNothingIsEdited } from '@/ui/editor/kit'
import { useEditor, useEditorSelector, useEditorView } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'
import { useClip } from '../panel/ClipContext'

/** A job that ends at once would only flicker. */
const SHOWN_AT_LEAST_MS = 600

/** Lets a clip run backwards: it plays a copy of its stretch that the host makes. */
export function ReverseRow() {
  const { clip } = useClip()
  const { dispatch } = useEditor()
  const folder = useEditorView((view) => view.currentProjectPath)
  const media = useEditorSelector((state) => mediumOf(clip, state.media))
  const api = globalThis.desktopApi?.reverseClip
  // The row needs the desktop host, a project folder for the copy and a medium with a file path;
  // lacking one, it isn't shown.
  if (!api || !folder || !filePathOf(media?.path ?? media?.url)) return null

  const reverse = async () => {
    // Progress comes in for jobs in general, so the id picks out this one; the time sets repeated
    // runs on a clip apart.
    const id = `reverse-${clip.id}-${Date.now()}`
    try {
      const payload = await whileNothingIsEdited('Clip wird umgekehrt…', async ({ onProgress, signal }) => {
        const forget = api.onProgress(({ jobId, progress }) => {
          if (jobId === id) onProgress(Math.round(progress))
        })
        signal.addEventListener('abort', () => void api.cancel(id))
        // Waits for the slower of the two, while a failed copy ends the wait at once. Either way
        // `finally` takes the progress listener off.
        const copying = Promise.all([reversedCopy(clip, media!, folder, id), sleep(SHOWN_AT_LEAST_MS)])
        const [copy] = await copying.finally(forget)
        // A copy may be finished although it was cancelled meanwhile; it must not reach the clip
        // then.
        signal.throwIfAborted()
        return copy
      })
      if (payload) dispatch({ type: 'UPDATE_CLIP_REVERSED', payload })
    } catch (error) {
      globalToast.error(`Der Clip konnte nicht umgekehrt werden: ${(error as Error).message}`)
    }
  }

  return (
    <CheckRow
      label="Rückwärts"
      checked={Boolean(clip.isReversed)}
      onChange={(isReversed) =>
        isReversed
          ? void reverse()
          : dispatch({ type: 'UPDATE_CLIP_REVERSED', payload: { clipId: clip.id, isReversed } })
      }
    />
  )
}
