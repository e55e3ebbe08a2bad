/*
 * Deletes what is selected as one command, and maps Delete and F9 to the commands they mean for a
 * selection. Deleting reads the document and the view afresh, asks whether the command may run,
 * runs it, and then empties the selection it has used up. Mapping a key changes nothing: it names
 * the command and leaves running it to the caller.
 */
import type { KeyRef } from '@/common/graphics'
import { globalToast } from '@/ui/shell/toast'
import type { GraphicEditor } from '../editing'
import { graphicMenuContext } from '../menus'
import { graphicViewStore } from '../view'
import type { KeyPress } from './shortcut'

/** Selected keys go before the layers that carry them. */
function selectionDeleteCommand(...[doc, compId, view]: Parameters<typeof graphicMenuContext>) {
  const { keyRefs, layerIds } = graphicMenuContext(doc, compId, view)
  if (keyRefs.length > 0) return { id: 'keys.delete', params: { compId, keyRefs } }
  return layerIds.length > 0 ? { id: 'layer.delete', params: { compId, layerIds } } : null
}

type Runner = Pick<GraphicEditor, 'getDoc' | 'compId' | 'run' | 'can'>

export function deleteSelection({ getDoc, compId, run, can }: Runner) {
  const command = selectionDeleteCommand(getDoc(), compId, graphicViewStore.get())
  if (!command) return
  const verdict = can(command.id, command.params)
  // A refusal is itself the text to show, so only the value true lets the command run.
  if (verdict !== true) return void globalToast.info(verdict)
  run(command.id, command.params)
  // Only one of the two selections is emptied: layers chosen along with the keyframes stay chosen,
  // and the next Delete takes them.
  graphicViewStore.set(command.id === 'keys.delete' ? { selectedKeyIds: [] } : { selectedLayerIds: [] })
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
  // Ctrl or Cmd with F9 needs Shift as well. F9 alone gives 'both', Shift+F9 'in' and
  // Ctrl+Shift+F9 'out'.
  if (event.key !== 'F9' || altKey || keyIds.length === 0 || (isMod && !shiftKey)) return null
  return { id: 'keys.easyEase', side: isMod ? 'out' : shiftKey ? 'in' : 'both' }
}
