import { counted } from '@/common/basics'
import { layClip } from '@/common/editing'
import { listedMedia, mediaUsageCounts } from '@/common/project'
import { clipOfMedium, placeMedium } from '@/common/timeline'
import { focusSource } from '@/ui/editor/commands'
import { askConfirm } from '@/ui/editor/kit'
import type { EditorContextValue } from '@/ui/editor/state'
import { markRemoved } from '../import/undone'

type Editor = Pick<EditorContextValue, 'apply' | 'dispatch' | 'getState' | 'playhead' | 'view' | 'zoom'>

export function openInSource({ dispatch }: Pick<Editor, 'dispatch'>, mediaId: string) {
  dispatch({ type: 'SET_SOURCE_MEDIA', payload: { mediaId } })
  focusSource()
}

/** Puts a medium on a fitting track. */
export function addMediaToTimeline({ apply, getState, playhead, zoom }: Editor, mediaId: string) {
  const state = getState()
  const item = state.media.find(({ id }) => id === mediaId)
  if (!item) {
    console.warn('[MediaInputPanel] Media item not found:', mediaId)
    return
  }
  const kind = item.type === 'audio' ? 'audio' : 'video'
  const whole = clipOfMedium(item, 0)
  const place = placeMedium(state, kind, playhead.getEditTime(), whole.duration, whole)
  const clip = { ...whole, start: place.start }
  apply([...layClip(place, clip), { type: 'SELECT_CLIP', payload: clip.id }])
  zoom.bringIntoView(place.start)
  // Whoever pressed its card with the mouse means the clip from now on.
  globalThis.document?.querySelector<HTMLElement>(':root:not([data-by-keys]) :focus')?.blur()
}

/**
 * Takes media out of the pool, as one step. Their files stay, marked, as long as undo can bring the media back; then the
 * next opening of the project deletes them.
 */
export async function removeMedia({ apply, getState, view }: Editor, mediaIds: readonly string[]) {
  const path = view.get().currentProjectPath
  const { media } = getState()
  const assets = mediaIds.map((id) => media.find((item) => item.id === id)?.assetUUID ?? id)
  apply(mediaIds.map((id) => ({ type: 'REMOVE_MEDIA', payload: id })))
  if (!path || !globalThis.desktopApi) return
  const left = new Set(listedMedia(getState().media).map(({ id }) => id))
  for (const [index, asset] of assets.entries())
    if (!left.has(mediaIds[index]!)) void markRemoved(path, asset)
}

/** As a card's button and the menu of a selection: asks first when clips use any of the media. */
export async function deleteMedia(editor: Editor, mediaIds: readonly string[]) {
  const state = editor.getState()
  const counts = mediaUsageCounts(state)
  const used = mediaIds.filter((id) => counts.get(id))
  const count = used.reduce((sum, id) => sum + counts.get(id)!, 0)
  const name = state.media.find(({ id }) => id === used[0])?.name
  const isOne = mediaIds.length === 1
  const what = used.length === 1 ? `„${name}“ wird` : `${used.length} davon werden`
  const rest = isOne ? 'das Medium verschwindet' : 'die Medien verschwinden'
  const isSure =
    count === 0 ||
    (await askConfirm({
      title: isOne ? 'Medium entfernen?' : `${mediaIds.length} Medien entfernen?`,
      text: `${what} in ${counted(count, 'Clip', 'Clips')} verwendet. ${count === 1 ? 'Dieser Clip bleibt' : 'Diese Clips bleiben'} auf der Timeline, ${rest} aus der Liste.`,
      confirmLabel: 'Entfernen',
    }))
  if (isSure) await removeMedia(editor, mediaIds)
  return isSure
}
