/*
 * Registers the graphic editor's menus with the screen and renders only the dialog that an entry
 * has opened. The labels are fixed once, while the entries are built from the current document,
 * selection and time when a menu asks for them. Choosing an entry runs a builtin, opens a dialog
 * through the graphicDialog store, or runs the command and then brings the view's selection in
 * line with it.
 */
import { type ComponentType, memo, useEffect, useRef, useState } from 'react'
import { findComp, type GraphicDocument, listGraphicCommands } from '@/common/graphics'
import { useEditor, useEditorView, useStoreSelector } from '@/ui/editor/state'
import { useScreenMenus } from '@/ui/menu'
import { pageTextMeasurer } from '@/ui/render/graphics'
import type { MenuEntry } from '@/ui/shell/kit'
import { useGraphicEditor } from '../editing'
import { defaultGraphicDock, graphicViewStore, hideShyLayers, showGraphicPanel } from '../view'
import { graphicMenuContext } from './context'
import type { CommandRunner } from './dialogs/CommandDialog'
import { type CommandFormProps, PrecomposeDialog, SequenceLayersDialog, StretchDialog } from './dialogs/forms'
import { type BuiltinId, buildGraphicMenus, type GraphicMenuEntry, type GraphicMenuModel } from './model'
import { graphicDialog } from './openDialog'
import type { GraphicDialog } from './params'
import { shownEntry } from './shownEntry'

const DIALOGS: Readonly<Record<GraphicDialog, ComponentType<CommandFormProps>>> = {
  stretch: StretchDialog,
  sequence: SequenceLayersDialog,
  precompose: PrecomposeDialog,
}

interface GraphicDialogHostProps extends CommandRunner {
  open: { dialog: GraphicDialog; params: object } | null
  doc: GraphicDocument | null
}

function GraphicDialogHost({ open, ...props }: GraphicDialogHostProps) {
  const Dialog = open && DIALOGS[open.dialog]
  return Dialog && <Dialog {...props} start={open.params} />
}

/**
 * True means that the entry can run; a text says why it cannot.
 */
type Reason = true | string

function entriesOf(
  { groups: all }: GraphicMenuModel,
  reasonOf: (entry: GraphicMenuEntry) => Reason,
  onRun: (entry: GraphicMenuEntry) => void,
): MenuEntry[] {
  // Empty groups are dropped before dividers are set. Otherwise an empty first group would leave a
  // divider at the top of the menu.
  const groups = all.filter(({ entries }) => entries.length > 0)
  if (groups.length === 0) return [{ label: 'Keine Befehle', disabled: true }]
  return groups.flatMap(({ label, entries }, index): MenuEntry[] => [
    index > 0 && 'divider',
    label !== null && { heading: label },
    ...entries.map((entry) => shownEntry(entry, reasonOf(entry), () => onRun(entry))),
  ])
}

const NOTHING = { selectedLayerIds: [], selectedKeyIds: [] }

/** What the application's menu has too, and these menus do. */
const TAKEN_OVER = ['file.save', 'edit.undo', 'edit.redo']

/** All commands of the graphic editor in the menu bar, filled in from what is selected. */
export const GraphicMenuBar = memo(function GraphicMenuBar() {
  const { undo, redo, saveProject, getState } = useEditor()
  const graphic = useGraphicEditor()
  const { doc, compId, run, can } = graphic
  const canUndo = useEditorView((view) => view.canUndo)
  const canRedo = useEditorView((view) => view.canRedo)
  const dialog = useStoreSelector(graphicDialog)
  // The open dialog is kept in a store outside the component, so it has to be closed on unmounting
  // or it would be open again at the next mount.
  useEffect(() => () => graphicDialog.set(null), [])

  // Each reason is true or a text: with canUndo false, the right side of || supplies the
  // explanation.
  const builtins: Readonly<Record<BuiltinId, { reason: Reason; run: () => void }>> = {
    undo: { reason: canUndo || 'Nichts rückgängig zu machen', run: undo },
    redo: { reason: canRedo || 'Nichts zu wiederholen', run: redo },
    save: { reason: Boolean(saveProject) || 'Speichern nicht verfügbar', run: () => void saveProject() },
    openEffectControls: { reason: true, run: () => showGraphicPanel('effectControls') },
    resetDock: { reason: true, run: () => graphicViewStore.set({ dock: defaultGraphicDock() }) },
  }
  const reasonOf = ({ action, blocked }: GraphicMenuEntry): Reason => {
    if (action.kind === 'builtin') return builtins[action.id].reason
    // A reason found while the entry was built goes first; the command is asked only where there
    // is none.
    return blocked ?? can(action.id, action.params)
  }
  const choose = ({ action }: GraphicMenuEntry) => {
    if (action.kind === 'builtin') return builtins[action.id].run()
    const { id, params } = action
    // The dialog runs the command itself, so nothing is run here and the selection stays as it is.
    if (action.dialog) return graphicDialog.set({ dialog: action.dialog, params })
    // Changing the composition and emptying the selection is one update, so the view never pairs
    // the new composition with the old selection.
    if (id === 'comp.setActive')
      graphicViewStore.set({ activeCompId: (params as { compId: string }).compId, ...NOTHING })
    run(id, params)
    if (id === 'layer.delete') graphicViewStore.set({ selectedLayerIds: [] })
    // The document is fetched again because doc is still the one from this render, before the
    // command ran.
    if ('switch' in params && params.switch === 'shy') hideShyLayers(findComp(graphic.getDoc(), compId))
    if (id === 'keys.delete') graphicViewStore.set({ selectedKeyIds: [] })
  }

  // Closed menus need no entries: selecting and playing must not build them.
  const build = (label: string): MenuEntry[] => {
    const view = graphicViewStore.get()
    const context = graphicMenuContext(doc, compId, view, pageTextMeasurer(), getState().effectRecent)
    // Menus are found by their label, so labels must be unique and the same in both builds.
    const menu = buildGraphicMenus(listGraphicCommands(), context).find((entry) => entry.label === label)
    return menu ? entriesOf(menu, reasonOf, choose) : []
  }
  // The registered menus are created only once. Through this ref they reach the build of the
  // latest render; a direct reference would keep the document and selection checks of the first.
  const latest = useRef(build)
  latest.current = build
  // Kept in state so that useScreenMenus gets the same object at each render. The labels come from
  // a build with no commands and no document, so they must not depend on either.
  const [menus] = useState(() => ({
    menus: buildGraphicMenus([], graphicMenuContext(null, null, NOTHING)).map(({ label }) => ({
      label,
      entries: () => latest.current(label),
    })),
    commands: TAKEN_OVER,
  }))
  useScreenMenus(menus)

  return (
    <GraphicDialogHost open={dialog} doc={doc} run={run} can={can} onClose={() => graphicDialog.set(null)} />
  )
})
