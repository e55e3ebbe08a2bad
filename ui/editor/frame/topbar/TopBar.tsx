/*
 * Lays out the bar above the editor in three groups: navigation and view on the left, the project
 * itself in the middle, saving, menus and export on the right. The small components here read what
 * they need from the editor state and answer clicks with dispatches, so the bar passes little down
 * to them. Features add their own progress displays and buttons to the right group. Export is
 * worked out once and shared by the menu and the button.
 */
import { memo, type ReactNode, useState } from 'react'
import { editorDialogs, featuresWith } from '@/ui/editor/features'
import { useDispatch, useEditor, useEditorSelector } from '@/ui/editor/state'
import { useWithKey } from '@/ui/settings'
import { Button, Icon, IconButton, PlainButton, TextInput, useOneStop } from '@/ui/shell/kit'
import { usePreviewFullscreen } from '../monitor/fullscreen'
import { DashboardButton } from './DashboardButton'
import { GuideOverlayMenu } from './GuideOverlayMenu'
import { HistoryButtons } from './HistoryButtons'
import { AspectRatioMenu, CompositionSwitcher, MainMenu, type MainMenuProps, WindowMenu } from './menus'
import { SaveState } from './SaveState'
import { SolidLayerDialog } from './SolidLayerDialog'

const ToolbarDivider = () => <span className="mx-1 h-5 w-px shrink-0 bg-line" />

function FullscreenSwitch() {
  // The state comes from the monitor's hook and not from a local flag, so icon and title follow
  // whatever that hook reports.
  const { active, toggle } = usePreviewFullscreen()
  return (
    <IconButton
      icon={active ? 'fullscreen_exit' : 'fullscreen'}
      active={active}
      title={active ? 'Vollbild beenden (Esc)' : 'Vorschau im Vollbild'}
      aria-label="Vorschau im Vollbild"
      onClick={toggle}
    />
  )
}

function SolidLayerButton() {
  const dispatch = useDispatch()
  const layers = useEditorSelector((state) => state.backgroundLayers)
  // The dialog is mounted only while this is true, so each opening starts with a fresh draft.
  const [open, setOpen] = useState(false)
  return (
    <>
      <IconButton icon="square" title="Farbfläche (Solid Layer)" onClick={() => setOpen(true)} />
      {open && (
        <SolidLayerDialog
          existingLayers={layers}
          onCancel={() => setOpen(false)}
          onConfirm={(layer) => {
            // Adding closes the dialog, while removing leaves it open, so several layers can be
            // removed in one go; the list follows the state.
            dispatch({ type: 'ADD_SOLID_LAYER', payload: layer })
            setOpen(false)
          }}
          onRemove={(id) => dispatch({ type: 'REMOVE_BACKGROUND_LAYER', payload: { id } })}
        />
      )}
    </>
  )
}

function ProxySwitch() {
  const dispatch = useDispatch()
  // A missing or empty mode counts as 'full', which is the one mode that leaves the button
  // inactive.
  const mode = useEditorSelector((state) => state.proxyMode || 'full')
  return (
    <IconButton
      icon="bolt"
      active={mode !== 'full'}
      title={`Proxy: ${mode}`}
      onClick={() => dispatch({ type: 'TOGGLE_PROXY_MODE' })}
    />
  )
}

function ProjectName() {
  const dispatch = useDispatch()
  const name = useEditorSelector((state) => state.projectName)
  // null means that the name is not being edited. An empty string is different: the field is open
  // and has been cleared.
  const [text, setText] = useState<string | null>(null)
  // Takes over the typed name and, unless goesOn is set, closes the field. On blur goesOn is true
  // if the field is still the document's active element, as when the whole window loses focus; the
  // field then stays open with its text.
  const keep = (goesOn = false) => {
    // Spaces at the ends are dropped, so "  Film " becomes "Film". A blank or unchanged name is
    // not dispatched, which spares the state a change without effect.
    const chosen = text?.trim()
    if (chosen && chosen !== name) dispatch({ type: 'SET_PROJECT_NAME', payload: chosen })
    if (!goesOn) setText(null)
  }
  // The button and the field take turns. A click copies the current name into text, so the field
  // begins with it, and autoFocus together with onFocus selects it for overwriting.
  if (text === null)
    return (
      <PlainButton
        title="Projektname bearbeiten"
        onClick={() => setText(name ?? '')}
        className="h-8 max-w-72 min-w-0 truncate rounded-full px-3 font-medium text-[13px] hover:bg-text/8"
      >
        {name || 'Untitled'}
      </PlainButton>
    )
  return (
    <TextInput
      autoFocus
      aria-label="Projektname"
      value={text}
      onFocus={(event) => event.target.select()}
      onChange={setText}
      // Whoever saves goes on writing.
      onBlur={({ target }) => keep(document.activeElement === target)}
      onKeyDown={({ key }) => /^(Enter|Escape)$/.test(key) && keep()}
      size="xs"
      className="w-56"
    />
  )
}

/**
 * The middle group adds min-w-0 and overflow-x-auto through className, so it shrinks and scrolls
 * in a narrow window while the outer two keep their width.
 */
const Group = ({ children, className = '' }: { children: ReactNode; className?: string }) => (
  <div className={`flex items-center gap-0.5 ${className}`}>{children}</div>
)

/**
 * memo skips renders caused by the parent as long as both callbacks stay the same, so callers
 * should pass stable functions.
 */
export const EditorTopBar = memo(function EditorTopBar({ onBackToDashboard, onExport }: MainMenuProps) {
  const { saveProject, setShowExportDialog } = useEditor()
  const withKey = useWithKey()
  const bar = useOneStop()
  // The caller's own export goes first, then the export dialog if one is registered. With neither
  // this is undefined, and both the button and the menu entry are left out.
  const openExport = onExport ?? (editorDialogs().ExportDialog ? () => setShowExportDialog(true) : undefined)
  return (
    <header
      ref={bar}
      className="flex h-11 shrink-0 items-center gap-2 border-line border-b bg-surface-1 px-2"
    >
      <Group className="shrink-0">
        <DashboardButton onClick={onBackToDashboard} />
        <ToolbarDivider />
        <HistoryButtons />
        <ToolbarDivider />
        <AspectRatioMenu />
        <GuideOverlayMenu />
        <FullscreenSwitch />
      </Group>
      <Group className="min-w-0 flex-1 justify-center-safe overflow-x-auto [scrollbar-width:none]">
        <SolidLayerButton />
        <ProxySwitch />
        <ToolbarDivider />
        <ProjectName />
        <SaveState />
        <CompositionSwitcher />
      </Group>
      <Group className="shrink-0">
        <IconButton
          icon="save"
          title={withKey('Speichern', 'file.save')}
          onClick={() => void saveProject()}
        />
        <WindowMenu />
        <MainMenu onBackToDashboard={onBackToDashboard} onExport={openExport} />
        {featuresWith('Progress').map(({ id, Progress }) => (
          <Progress key={id} />
        ))}
        {featuresWith('TopBarItem').map(({ id, TopBarItem }) => (
          <TopBarItem key={id} />
        ))}
        {openExport && (
          <Button title={withKey('Exportieren', 'file.export')} className="ml-1.5" onClick={openExport}>
            <Icon name="export" size={16} />
            Exportieren
          </Button>
        )}
      </Group>
    </header>
  )
})
