import type { EditorAction } from '@/common/editing'
import { clipOfMedium, placeMedium } from '@/common/timeline'
import { askConfirm } from '@/ui/editor/kit'
import type { EditorContextValue } from '@/ui/editor/state'
import { mediaUsageCounts } from './usage'

type Editor = Pick<EditorContextValue, 'apply' | 'dispatch' | 'getState' | 'playhead' | 'view' | 'zoom'>

/** Puts a medium behind the last clip of a fitting track. */
export function addMediaToTimeline({ apply, getState, playhead, zoom }: Editor, mediaId: string) {
  const state = getState()
  const item = state.media.find(({ id }) => id === mediaId)
  if (!item) {
    console.warn('[MediaInputPanel] Media item not found:', mediaId)
    return
  }
  const kind = item.type === 'audio' ? 'audio' : 'video'
  const { track, isNew, start } = placeMedium(state, kind, playhead.getTime())
  const clip = clipOfMedium(item, start)
  const makeRoom: EditorAction[] = isNew ? [{ type: 'ADD_TRACK', payload: { track } }] : []
  apply([
    ...makeRoom,
    { type: 'ADD_CLIP_TO_TRACK', payload: { trackId: track.id, clip } },
    { type: 'SELECT_CLIP', payload: clip.id },
  ])
  zoom.bringIntoView(start)
}

/**
 * Takes a medium out of the pool. Its file stays, marked, as long as undo can bring the medium back; the next
 * opening of the project deletes it.
 */
export async function removeAiMedia({ dispatch, getState, view }: Editor, mediaId: string) {
  const path = view.get().currentProjectPath
  const asset = getState().media.find(({ id }) => id === mediaId)?.assetUUID ?? mediaId
  dispatch({ type: 'REMOVE_MEDIA', payload: mediaId })
  const isLoaded = getState().media.some(({ id }) => id === mediaId)
  if (!path || isLoaded || !globalThis.desktopApi) return
  const answer = await globalThis.desktopApi.assetAPI.update(path, asset, { removed: true })
  if (!answer.success)
    console.warn('[AI] Asset registry removal failed (may not be a registered asset):', answer.error)
}

/** As a card's button: asks first when clips use the medium. */
export async function deleteMedium(editor: Editor, mediaId: string) {
  const state = editor.getState()
  const name = state.media.find(({ id }) => id === mediaId)?.name
  const count = mediaUsageCounts(state).get(mediaId) ?? 0
  const isSure =
    count === 0 ||
    (await askConfirm({
      title: 'Medium entfernen?',
      text: `„${name}“ wird in ${count} ${count === 1 ? 'Clip' : 'Clips'} verwendet. Diese Clips bleiben auf der Timeline, das Medium verschwindet aus der Liste.`,
      confirmLabel: 'Entfernen',
    }))
  if (isSure) await removeAiMedia(editor, mediaId)
}
