import { useEffect, useRef } from 'react'
import { findComp } from '@/common/graphics'
import { isDialogOpen, isKeyOwnedByFocus, isTypingTarget } from '@/ui/editor/frame'
import { listen } from '@/ui/shell/kit'
import type { GraphicEditor } from '../editing'
import { graphicMenuContext } from '../menus'
import { graphicViewStore } from '../view'
import { handleAction } from './actions'
import { deleteSelection, scopeKeyCommand } from './selection'

/** The menus belong to it: who has chosen there goes on with what that made. */
const isInScope = (target: EventTarget | null) =>
  target instanceof Element && target.closest('[data-gfx-key-scope], [role=menubar]') !== null

/** Delete and F9 for the selected layers and keyframes, while people work in the graphic editor. */
export function useKeyScopeShortcuts({ compId, run, can, getDoc }: GraphicEditor) {
  const pressedInScope = useRef(false)
  useEffect(() => {
    const press = (event: PointerEvent) => {
      // Dialogs and menus lie over the editor and lead back to it.
      if (!isDialogOpen()) pressedInScope.current = isInScope(event.target)
    }
    return listen(window, { pointerdown: press }, true)
  }, [])
  useEffect(() => {
    const keyDown = (event: KeyboardEvent) => {
      const comp = findComp(getDoc(), compId)
      const view = graphicViewStore.get()
      if (event.defaultPrevented || event.repeat || isTypingTarget(event.target) || view.editingPath || !comp)
        return
      if (isDialogOpen() || isKeyOwnedByFocus(event)) return
      if (!pressedInScope.current && !isInScope(document.activeElement)) return
      const { keyRefs, layerIds } = graphicMenuContext(getDoc(), compId, view)
      const command = scopeKeyCommand(event, { keyIds: keyRefs, layerIds })
      if (!command) return
      event.preventDefault()
      if (command.id === 'keys.easyEase') {
        const params = { compId, keyRefs, side: command.side }
        if (can(command.id, params) === true) run(command.id, params)
      } else handleAction('delete', 'key', () => deleteSelection({ getDoc, compId, run, can }))
    }
    return listen(window, { keydown: keyDown })
  }, [compId, run, can, getDoc])
}
