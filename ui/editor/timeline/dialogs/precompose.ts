import { isHeld } from '@/common/editing'
import { findClip } from '@/common/project'
import type { EditorContextValue } from '@/ui/editor/state'
import { globalToast } from '@/ui/shell/toast'

/** Puts clips into a composition of their own, or says why that can't be. */
export function precomposeClips(editor: EditorContextValue, clipIds: readonly string[], name: string): void {
  const before = editor.getState().compositions
  editor.dispatch({ type: 'PRECOMPOSE_CLIPS', payload: { clipIds: [...clipIds], name } })
  if (editor.getState().compositions === before)
    globalToast.warning(
      'Diese Clips lassen sich nicht zusammenfassen: Es sind nur Töne, Untertitel, Looks oder gesperrte Clips, oder ein anderer Clip liegt zwischen ihnen.',
    )
}

/** Lays the clips of a composition where a clip plays it, or says why they can't be there without it. */
export function dissolveComposition(
  editor: EditorContextValue,
  place: { clipId: string; trackId?: string },
): void {
  const { tracks } = editor.getState()
  editor.dispatch({ type: 'FLATTEN_COMPOSITION', payload: place })
  const found = findClip(tracks, place.clipId)
  if (editor.getState().tracks === tracks && found && !isHeld(found.track, found.clip))
    globalToast.warning(
      'Diese Komposition hat als Ganzes Masken, Keyframes oder Animationen, die ihre Clips einzeln nicht haben können. Entferne sie dort, dann lässt sie sich auflösen.',
    )
}
