import { type KeyboardEvent, memo, useRef, useState } from 'react'
import { listGraphicCommands } from '@/common/graphics'
import { useEditor, useEditorSelector, useEditorView } from '@/ui/editor/state'
import { pageTextMeasurer } from '@/ui/graphics/draw'
import { cx, type MenuEntry, MenuPopover, usePopoverPosition } from '@/ui/shell/kit'
import { useGraphicEditor, useSelectNewLayer } from '../editing'
import { formatGraphicShortcut, isApplePlatform } from '../keys/shortcut'
import { defaultGraphicDock, graphicViewStore, showGraphicPanel, useGraphicView } from '../view'
import { graphicMenuContext } from './context'
import { GraphicDialogHost } from './dialogs/GraphicDialogHost'
import { type BuiltinId, buildGraphicMenus, type GraphicMenuEntry, type GraphicMenuModel } from './model'
import type { GraphicDialog } from './params'

type Reason = true | string

interface GraphicMenuProps {
  menu: GraphicMenuModel
  open: boolean
  isTabStop: boolean
  onToggle: () => void
  onHover: () => void
  onClose: () => void
  reasonOf: (entry: GraphicMenuEntry) => Reason
  onRun: (entry: GraphicMenuEntry) => void
}

function entriesOf({ menu, reasonOf, onRun }: GraphicMenuProps, apple: boolean): MenuEntry[] {
  const groups = menu.groups.filter(({ entries }) => entries.length > 0)
  if (groups.length === 0) return [{ label: 'Keine Befehle', disabled: true }]
  return groups.flatMap(({ label, entries }, index): MenuEntry[] => [
    index > 0 && 'divider',
    label !== null && { heading: label },
    ...entries.map((entry): MenuEntry => {
      const reason = reasonOf(entry)
      return {
        label: entry.detail ? `${entry.label} · ${entry.detail}` : entry.label,
        hint: entry.shortcut && formatGraphicShortcut(entry.shortcut, apple),
        checked: entry.checked,
        disabled: reason !== true,
        title: reason === true ? entry.hint : reason,
        onSelect: () => onRun(entry),
      }
    }),
  ])
}

function GraphicMenu(props: GraphicMenuProps) {
  const { menu, open, isTabStop, onToggle, onHover, onClose } = props
  const popover = usePopoverPosition(open, onClose, { align: 'left', estimatedHeight: 320 })
  return (
    <>
      <button
        ref={popover.triggerRef}
        type="button"
        role="menuitem"
        aria-haspopup="menu"
        aria-expanded={open}
        tabIndex={isTabStop ? 0 : -1}
        onClick={onToggle}
        onPointerEnter={onHover}
        className={cx(
          'h-6 rounded px-2 text-xs -outline-offset-1',
          open ? 'bg-text/10 text-text' : 'text-muted hover:bg-text/8 hover:text-text',
        )}
      >
        {menu.label}
      </button>
      <MenuPopover
        popover={popover}
        open={open}
        onClose={onClose}
        entries={open ? entriesOf(props, isApplePlatform()) : []}
        width={300}
        label={menu.label}
      />
    </>
  )
}

const NOTHING = { selectedLayerIds: [], selectedKeyIds: [] }

/** All commands of the graphic editor, filled in from what is selected. */
export const GraphicMenuBar = memo(function GraphicMenuBar() {
  const { undo, redo, saveProject } = useEditor()
  const graphic = useGraphicEditor()
  const { doc, comp, compId, run, can } = graphic
  const canUndo = useEditorView((view) => view.canUndo)
  const canRedo = useEditorView((view) => view.canRedo)
  const effectRecent = useEditorSelector((state) => state.effectRecent)
  const [open, setOpen] = useState<string | null>(null)
  const [dialog, setDialog] = useState<{ dialog: GraphicDialog; params: object } | null>(null)
  const expectAdded = useSelectNewLayer(comp)
  const bar = useRef<HTMLDivElement>(null)
  // Closed menus need no entries: selecting and playing must not build them.
  const view = useGraphicView((current) => (open === null ? null : current))
  const context = graphicMenuContext(
    doc,
    compId,
    view ?? NOTHING,
    open === null ? null : pageTextMeasurer(),
    effectRecent,
  )
  const menus = buildGraphicMenus(open === null ? [] : listGraphicCommands(), context)

  const builtins: Readonly<Record<BuiltinId, { reason: Reason; run: () => void }>> = {
    undo: { reason: canUndo || 'Nichts rückgängig zu machen', run: undo },
    redo: { reason: canRedo || 'Nichts zu wiederholen', run: redo },
    save: { reason: Boolean(saveProject) || 'Speichern nicht verfügbar', run: () => void saveProject() },
    openEffectControls: { reason: true, run: () => showGraphicPanel('effectControls') },
    resetDock: { reason: true, run: () => graphicViewStore.set({ dock: defaultGraphicDock() }) },
  }
  const reasonOf = ({ action, blocked }: GraphicMenuEntry): Reason => {
    if (action.kind === 'builtin') return builtins[action.id].reason
    return blocked ?? can(action.id, action.params)
  }
  const choose = ({ action }: GraphicMenuEntry) => {
    setOpen(null)
    if (action.kind === 'builtin') return builtins[action.id].run()
    const { id, params } = action
    if (action.dialog) return setDialog({ dialog: action.dialog, params })
    if (id.startsWith('layer.new.')) expectAdded()
    if (id === 'comp.setActive')
      graphicViewStore.set({ activeCompId: (params as { compId: string }).compId, ...NOTHING })
    run(id, params)
    if (id === 'layer.delete') graphicViewStore.set({ selectedLayerIds: [] })
    if (id === 'keys.delete') graphicViewStore.set({ selectedKeyIds: [] })
  }

  const walk = (event: KeyboardEvent) => {
    const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
    const titles = [...(bar.current?.querySelectorAll<HTMLElement>(':scope > [role=menuitem]') ?? [])]
    const at = titles.indexOf(document.activeElement as HTMLElement)
    if (!step || at < 0) return
    event.preventDefault()
    const next = (at + step + titles.length) % titles.length
    titles[next]?.focus()
    if (open !== null) setOpen(menus[next]!.label)
  }

  return (
    <>
      <div
        ref={bar}
        role="menubar"
        aria-label="Befehle"
        tabIndex={-1}
        data-owns-keys="ArrowLeft ArrowRight ArrowDown Enter Space"
        onKeyDown={walk}
        className="flex h-7 shrink-0 items-center border-line border-b bg-surface-1 px-1"
      >
        {menus.map((menu, index) => (
          <GraphicMenu
            key={menu.label}
            menu={menu}
            open={open === menu.label}
            isTabStop={index === 0}
            onToggle={() => setOpen(open === menu.label ? null : menu.label)}
            onHover={() => open !== null && setOpen(menu.label)}
            onClose={() => setOpen((current) => (current === menu.label ? null : current))}
            reasonOf={reasonOf}
            onRun={choose}
          />
        ))}
      </div>
      <GraphicDialogHost
        open={dialog}
        doc={doc}
        run={run}
        can={can}
        expectAdded={expectAdded}
        onClose={() => setDialog(null)}
      />
    </>
  )
})
