import type { KeyRef } from '@/common/graphics'
import { globalToast } from '@/ui/shell/toast'
import type { GraphicEditor } from '../editing'
import { graphicMenuContext } from '../menus'
import { graphicViewStore } from '../view'
import type { KeyPress } from './shortcut'

type Runner = Pick<GraphicEditor, 'getDoc' | 'compId' | 'run' | 'can'>

/** Selected keys go before the layers that carry them. */
export function deleteSelection({ getDoc, compId, run, can }: Runner) {
  const { keyRefs, layerIds } = graphicMenuContext(getDoc(), compId, graphicViewStore.get())
  if (!keyRefs.length && !layerIds.length) return
  const [id, what] = keyRefs.length ? ['keys.delete', { keyRefs }] : ['layer.delete', { layerIds }]
  const verdict = can(id, { compId, ...what })
  if (verdict !== true) return void globalToast.info(verdict)
  run(id, { compId, ...what })
  graphicViewStore.set(keyRefs.length ? { selectedKeyIds: [] } : { selectedLayerIds: [] })
}

/** What a key does to the selection: Delete, and F9 for soft keyframes. */
export function scopeKeyCommand(
  event: KeyPress,
  { keyIds, layerIds }: { keyIds: readonly (string | KeyRef)[]; layerIds: readonly string[] },
) {
  const { ctrlKey, metaKey, altKey, shiftKey } = event
  const isMod = ctrlKey || metaKey
  if (event.key === 'Delete' || event.key === 'Backspace') {
    if (isMod || altKey || shiftKey) return null
    if (keyIds.length > 0) return { id: 'keys.delete' }
    return layerIds.length > 0 ? { id: 'layer.delete' } : null
  }
  if (event.key !== 'F9' || altKey || keyIds.length === 0 || (isMod && !shiftKey)) return null
  return { id: 'keys.easyEase', side: isMod ? 'out' : shiftKey ? 'in' : 'both' }
}
