/*
 * Handles key presses on the window for the graphic editor and offers the application's menu the
 * commands that it can run there. A press must first get past the checks for dialogs, typing and
 * focus; then it is looked up in the graphic keymap, and after that among the keys shared with the
 * film editor. Undo, redo, save and delete end in the same function whether a key or the menu
 * asked for them. A separate listener passes key presses to saveTyped.
 */
import { useCallback, useEffect, useMemo } from 'react'
import { findComp, getGraphicCommand, listGraphicCommands } from '@/common/graphics'
import { isDialogOpen, isKeyOwnedByFocus, isTypingTarget } from '@/ui/editor/frame'
import { useEditor } from '@/ui/editor/state'
import { type MenuCommands, useOfferToMenu } from '@/ui/menu'
import { pageTextMeasurer } from '@/ui/render/graphics'
import { editorSettings, matchesShortcut } from '@/ui/settings'
import { isModalOpen, listen } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import { currentGraphicView, type GraphicEditor } from '../editing'
import { commandMenuEntries, graphicDialog, graphicMenuContext } from '../menus'
import { toolOfKey } from '../tools'
import { graphicViewStore } from '../view'
import { type GraphicAction, handleAction, saveTyped } from './actions'
import { graphicKeymap } from './keymap'
import { pressPlaybackKey, workAreaOfKey } from './playbackKeys'
import { deleteSelection } from './selection'
import { isApplePlatform, matchesGraphicShortcut } from './shortcut'

const MENU_ACTIONS: Readonly<Record<string, GraphicAction>> = {
  'edit.undo': 'undo',
  'edit.redo': 'redo',
  'edit.delete': 'delete',
  'file.save': 'save',
}

/** Commands of the film editor that its keys run here too; some have fixed keys besides. */
const SHARED_COMMANDS = [
  'edit.undo',
  'edit.redo',
  'file.save',
  'file.saveAs',
  'file.export',
  'view.keyboardShortcuts',
]

/** The keys of the graphic editor, and what the application's menu does there. */
export function useGraphicKeyboard(graphic: GraphicEditor, onExport: () => void) {
  const editor = useEditor()
  const { compId, run, can, getDoc } = graphic

  const act = useCallback(
    (action: GraphicAction) => {
      if (action === 'undo') editor.undo()
      else if (action === 'redo') editor.redo()
      else if (action === 'save') void editor.saveProject()
      else deleteSelection({ getDoc, compId, run, can })
    },
    [editor, getDoc, compId, run, can],
  )

  const offered = useMemo<MenuCommands>(() => {
    const others: Readonly<Record<string, () => void>> = {
      'file.export': onExport,
      'file.saveAs': editor.saveProjectAs,
      'view.keyboardShortcuts': () => editor.setShowKeyboardShortcuts(true),
    }
    return {
      // The answer depends on the command's id alone; typing and open modals are looked at only
      // when it runs.
      canRun: (command) => command in MENU_ACTIONS || command in others,
      run(command) {
        const action = MENU_ACTIONS[command]
        if (!action) others[command]?.()
        else if (!isTypingTarget(document.activeElement) && !isModalOpen())
          handleAction(action, 'menu', () => act(action))
      },
    }
  }, [editor, onExport, act])
  useOfferToMenu(offered)

  useEffect(() => {
    const apple = isApplePlatform()
    // Built once for each run of the effect, not for each key press.
    const keymap = graphicKeymap(listGraphicCommands())

    const runCommand = (id: string) => {
      const command = getGraphicCommand(id)
      if (!command) return
      const { effectRecent } = editor.getState()
      const view = currentGraphicView(editor)
      const context = graphicMenuContext(getDoc(), compId, view, pageTextMeasurer(), effectRecent)
      // A key uses the parameters of the command's first menu entry. Where there is no entry,
      // empty parameters go to the check below.
      const { params = {}, dialog } = commandMenuEntries(command, context)[0]?.[0] ?? {}
      const verdict = can(id, params)
      // With no layer selected, the hint to choose one replaces whatever reason the command gave.
      if (verdict !== true)
        return globalToast.info(view.selectedLayerIds.length > 0 ? verdict : 'Wähle zuerst eine Ebene aus.')
      // A command with a dialog is not run yet: the dialog starts from these parameters and runs
      // it on confirming.
      if (dialog) graphicDialog.set({ dialog, params })
      else run(id, params)
    }

    /** Keys that the film editor has too. */
    const pressShared = (event: KeyboardEvent): boolean => {
      // Shortcuts are read from the settings at each press, so a changed one counts at once.
      const command = SHARED_COMMANDS.find((id) => matchesShortcut(event, editorSettings.getShortcut(id)))
      if (command) offered.run(command)
      else {
        // The order decides when a key is set for several things: a tool goes before the work
        // area, and the work area before playback.
        const tool = toolOfKey(event, graphicViewStore.get().tool)
        const comp = findComp(getDoc(), compId)
        const workArea = comp && workAreaOfKey(event, comp, graphicViewStore.get().time)
        if (tool) graphicViewStore.set({ tool })
        else if (workArea) run('comp.settings', { compId, workArea })
        else return pressPlaybackKey(event, editor.playhead)
      }
      return true
    }

    const keyDown = (event: KeyboardEvent) => {
      // While an input method composes a character, the keys belong to it.
      if (event.defaultPrevented || event.isComposing || isDialogOpen()) return
      if (isTypingTarget(event.target, event.key) || isKeyOwnedByFocus(event)) return
      const binding = keymap.find(({ spec }) => matchesGraphicShortcut(event, spec, apple))
      if (!binding) {
        // Only a key that was used loses its effect in the browser; others, such as those for
        // scrolling, keep it.
        if (pressShared(event)) event.preventDefault()
        return
      }
      event.preventDefault()
      // While a path is being edited, the keys of commands are swallowed without running anything,
      // whereas builtin actions still go through.
      if (binding.kind === 'builtin') handleAction(binding.id, 'key', () => act(binding.id))
      else if (!graphicViewStore.get().editingPath) runCommand(binding.id)
    }
    return listen(window, { keydown: keyDown })
  }, [editor, getDoc, compId, run, can, offered, act])
  // Listening in the capture phase lets this see the key before the listener above, which gives
  // way to typing.
  useEffect(() => listen(window, { keydown: (event) => saveTyped(event, () => act('save')) }, true), [act])
}
