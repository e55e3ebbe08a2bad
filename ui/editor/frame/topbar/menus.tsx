/*
 * Builds the drop-down menus of the top bar: picture format, composition, side panels and the main
 * menu. Each one reads the current choice from the editor state or the view, turns it into a list
 * of entries and leaves drawing and opening to MenuButton. Choices go back as dispatches or calls
 * on the editor. Two of the menus draw nothing when there is nothing to choose, and the main menu
 * lists only dialogs that are registered.
 */
import { ASPECT_RATIOS } from '@/common/geometry'
import { shallowEqual } from '@/common/store'
import { editorDialogs } from '@/ui/editor/features'
import { AspectGlyph, changeFormat } from '@/ui/editor/kit'
import {
  type EditorDialog,
  useDispatch,
  useEditor,
  useEditorSelector,
  useEditorView,
} from '@/ui/editor/state'
import { keyOf } from '@/ui/settings'
import { Icon, MenuButton, type MenuEntry, menuItem } from '@/ui/shell/kit'
import { availableSidePanels } from '../panels/PanelFrame'

/**
 * label is the current choice on the button and may be cut off when long; title stays the same and
 * says what the menu is for. width applies to the opened menu, not to the button.
 */
interface LabelMenuProps {
  title: string
  label: string
  leading: React.ReactNode
  entries: MenuEntry[]
  width: number
}

/** A menu whose button shows the current choice. */
const LabelMenu = ({ title, label, leading, entries, width }: LabelMenuProps) => (
  <MenuButton
    title={title}
    align="left"
    entries={entries}
    menuWidth={width}
    className="flex h-8 shrink-0 items-center gap-1.5 rounded-full px-2.5 text-xs text-muted transition-colors hover:bg-text/8 hover:text-text"
  >
    {leading}
    <span className="max-w-40 truncate">{label}</span>
    <Icon name="expand_more" size={14} />
  </MenuButton>
)

export function AspectRatioMenu() {
  const editor = useEditor()
  const current = useEditorSelector((state) => state.canvasSettings?.aspectRatio)
  // Undefined when the project has no ratio or one outside the list. The button then shows the
  // crop icon, with the ratio's own text if there is one and "Frame" if not.
  const known = ASPECT_RATIOS.find(({ id }) => id === current)
  return (
    <LabelMenu
      title="Bildformat des Projekts"
      label={current || 'Frame'}
      leading={known ? <AspectGlyph w={known.w} h={known.h} /> : <Icon name="crop" size={14} />}
      width={200}
      entries={[
        { heading: 'Bildformat' },
        'divider',
        ...ASPECT_RATIOS.map((ratio) => ({
          label: `${ratio.id} · ${ratio.name}`,
          leading: <AspectGlyph w={ratio.w} h={ratio.h} />,
          active: ratio.id === current,
          // changeFormat gets the whole editor and the whole ratio entry, not just the id, so the
          // change of format is left entirely to it.
          onSelect: () => changeFormat(editor, ratio),
        })),
      ]}
    />
  )
}

export function CompositionSwitcher() {
  const dispatch = useDispatch()
  // Each composition is packed into one string, such as "c1\nIntro", because shallowEqual compares
  // strings by value. Fresh objects or pairs would differ on every run and render the menu again
  // each time. The split afterwards restores the id and the name.
  const compositions = useEditorSelector(
    (state) => state.compositions.map(({ id, name }) => `${id}\n${name}`),
    shallowEqual,
  ).map((entry) => entry.split('\n') as [id: string, name: string])
  const activeId = useEditorSelector((state) => state.activeCompositionId)
  // With fewer than two compositions there is nothing to switch. The return has to stay below the
  // hooks, which must run in the same order on every render.
  if (compositions.length < 2) return null
  return (
    <LabelMenu
      title="Composition wechseln"
      label={compositions.find(([id]) => id === activeId)?.[1] || 'Comp'}
      leading={<Icon name="layers" size={14} />}
      width={220}
      entries={compositions.map(([compositionId, name]) => ({
        label: name,
        icon: 'layers',
        checked: compositionId === activeId,
        onSelect: () => dispatch({ type: 'SET_ACTIVE_COMPOSITION', payload: { compositionId } }),
      }))}
    />
  )
}

export function WindowMenu() {
  const { setRightPanelTab } = useEditor()
  const active = useEditorView((view) => view.rightPanelTab)
  // Only the comparison is selected, so other changes of the manifest do not render this menu.
  // Without a manifest the result is false and the project is not treated as graphic.
  const isGraphic = useEditorView((view) => view.projectManifest?.project_type === 'graphic')
  // The kind of project decides which panels are offered, and when none remain the button
  // disappears as well.
  const panels = availableSidePanels(isGraphic)
  if (panels.length === 0) return null
  return (
    <MenuButton
      icon="grid"
      title="Fenster"
      menuWidth={220}
      entries={[
        { heading: 'Panels' },
        'divider',
        ...panels.map(({ key, icon, label }) =>
          menuItem(label, icon, () => setRightPanelTab(key), { checked: key === active }),
        ),
      ]}
    />
  )
}

/**
 * The top bar takes the same props. Without onExport the menu has no export entry.
 */
export interface MainMenuProps {
  onBackToDashboard: () => void
  onExport?: () => void
}

export function MainMenu({ onBackToDashboard, onExport }: MainMenuProps) {
  const editor = useEditor()
  const transparencyGrid = useEditorSelector((state) => state.transparencyGrid)

  // Handed to MenuButton as a function and not as a finished list, so registered dialogs and key
  // hints are looked up whenever it is called.
  const entries = (): MenuEntry[] => {
    // Gives a falsy entry if no such dialog is registered. The setter's name is put together from
    // the dialog's name: 'FindReplace' calls setShowFindReplace. A new dialog therefore needs a
    // setter on the editor that follows this pattern.
    const item = (label: string, icon: string, dialog: EditorDialog, hint?: string): MenuEntry =>
      editorDialogs()[dialog] && menuItem(label, icon, () => editor[`setShow${dialog}`](true), { hint })
    /** A section without entries has no heading either. */
    const section = (heading: string, items: MenuEntry[]): MenuEntry[] =>
      items.some(Boolean) ? [{ heading }, ...items, 'divider'] : []
    // Sections bring their own heading and closing divider. If neither Publish nor BatchPublish is
    // registered, for example, the whole section is gone, with no divider left behind. The last
    // three entries stand outside the sections, and "Zurück zum Dashboard" is there in any case.
    return [
      ...section('Datei', [
        menuItem('Speichern', 'save', () => void editor.saveProject(), { hint: keyOf('file.save') }),
        menuItem('Speichern unter…', 'save', editor.saveProjectAs, { hint: keyOf('file.saveAs') }),
        item('Projekt-Manager', 'folder', 'ProjectManager'),
        item('Gemeinsam bearbeiten…', 'group', 'Collaboration'),
        onExport && menuItem('Exportieren', 'export', onExport, { hint: keyOf('file.export') }),
        item('Render Queue', 'format_list_numbered', 'RenderQueue'),
      ]),
      ...section('Projekt', [
        item('Canvas-Einstellungen', 'settings', 'CanvasSettings'),
        item('Compositions verwalten', 'layers', 'CompositionManager'),
        item('Pre-Compose', 'layers', 'PreCompose'),
        item('Multicam-Sequenz', 'video', 'MulticamSetup'),
      ]),
      ...section('Werkzeuge', [
        item('Suchen & Ersetzen', 'search', 'FindReplace', keyOf('timeline.findReplace')),
        item('Tone-Generator', 'audio', 'ToneGenerator'),
        menuItem('Transparenz-Raster', 'grid', () => editor.dispatch({ type: 'TOGGLE_TRANSPARENCY_GRID' }), {
          checked: transparencyGrid,
        }),
      ]),
      ...section('Veröffentlichung', [
        item('Veröffentlichen', 'upload', 'Publish'),
        item('Batch-Veröffentlichung', 'upload', 'BatchPublish'),
      ]),
      ...section('Medien', [
        item('Medien neu verknüpfen', 'link', 'RelinkMedia'),
        item('Ingest-Einstellungen', 'settings', 'IngestSettings'),
      ]),
      item('Einstellungen', 'settings', 'Settings'),
      item('Tastatur-Shortcuts', 'info', 'KeyboardShortcuts', keyOf('view.keyboardShortcuts')),
      menuItem('Zurück zum Dashboard', 'home', onBackToDashboard),
    ]
  }
  return <MenuButton icon="settings" title="Einstellungen" menuWidth={260} entries={entries} />
}
