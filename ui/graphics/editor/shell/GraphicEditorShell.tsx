/*
 * Puts the graphic workspace together: header, menu bar, messages and dock, one below the other.
 * The shell resets the shared view store, gets the editor record once and passes it to the header
 * and to the hooks for playhead, playback and keys. An error from opening the document and
 * warnings from its conversion share the strip above the dock, which has no padding while it is
 * empty.
 */
import { useEffect, useState } from 'react'
import { featuresWith, type WorkspaceProps } from '@/ui/editor/features'
import { DashboardButton, HistoryButtons, SaveState } from '@/ui/editor/frame'
import { useEditorSelector, useEditorView } from '@/ui/editor/state'
import { useWithKey } from '@/ui/settings'
import { Button, ErrorBanner, Icon } from '@/ui/shell/kit'
import { GraphicDock } from '../dock'
import { useGraphicKeyboard, useKeyScopeShortcuts } from '../keys'
import { GraphicMenuBar } from '../menus'
import '../panels'
import { type GraphicEditor, useClampPlayheadToComp, useGraphicEditor, useSpaceTapPlayback } from '../editing'
import { graphicViewStore } from '../view'
import { CompositionSizeControls } from './CompositionSizeControls'
import { useGraphicDocumentBootstrap } from './opening'
import { useRightPanelTabSync } from './rightTab'

const Divider = () => <span className="mx-1 h-5 w-px shrink-0 bg-line" />

interface HeaderProps {
  graphic: GraphicEditor
  onBackToDashboard: () => void
  onExport: () => void
}

function Header({ graphic, onBackToDashboard, onExport }: HeaderProps) {
  const withKey = useWithKey()
  // The name in the manifest goes first, then the one in the editor state. An empty string counts
  // as missing, so with neither the title reads "Grafik".
  const manifestName = useEditorView((view) => view.projectManifest?.name)
  const stateName = useEditorSelector((state) => state.projectName)
  return (
    <header className="flex h-11 shrink-0 items-center gap-1 border-line border-b bg-surface-1 px-2">
      <DashboardButton onClick={onBackToDashboard} />
      <Divider />
      <HistoryButtons />
      <Divider />
      <span className="flex min-w-0 flex-1 items-center gap-2 px-1 font-medium text-[13px]">
        <Icon name="category" size={16} className="text-muted" />
        <span className="truncate">{manifestName || stateName || 'Grafik'}</span>
        <SaveState />
      </span>
      <CompositionSizeControls graphic={graphic} />
      {featuresWith('Progress').map(({ id, Progress }) => (
        <Progress key={id} />
      ))}
      <Button title={withKey('Exportieren', 'file.export')} className="ml-1.5" onClick={onExport}>
        <Icon name="ios_share" size={16} />
        Exportieren
      </Button>
    </header>
  )
}

/** What the conversion of an older project could not take along. */
function MigrationWarnings() {
  const warnings = useEditorSelector((state) => state.graphicMigrationWarnings)
  // Holds the dismissed list itself, not a flag. The banner stays away as long as the state keeps
  // that same array; another array shows it again, even with equal texts.
  const [dismissed, setDismissed] = useState<unknown>(null)
  if (!warnings?.length || dismissed === warnings) return null
  return (
    <ErrorBanner
      className="max-h-24 overflow-y-auto"
      error={`Beim Umwandeln in eine Komposition: ${warnings.join(' · ')}`}
      onDismiss={() => setDismissed(warnings)}
    />
  )
}

/**
 * The reset is an initializer of `useState`, so it runs while the first render is under way,
 * before the hooks below read the view. In an effect it would come after they had rendered with
 * the old selection.
 */
export function GraphicEditorShell(props: WorkspaceProps) {
  // A store outlives the window: what another project selected means nothing here.
  useState(graphicViewStore.reset)
  const graphic = useGraphicEditor()
  // Null while there is nothing to report; otherwise the reason why no composition could be made,
  // shown in the banner below.
  const openingError = useGraphicDocumentBootstrap()
  useRightPanelTabSync(props.rightPanelTab, props.onChangeRightPanelTab)
  useClampPlayheadToComp(graphic.comp)
  useSpaceTapPlayback(graphic.comp)
  // The effect does nothing itself but return the reset as its cleanup, so the view is cleared
  // when the shell unmounts.
  useEffect(() => graphicViewStore.reset, [])
  useGraphicKeyboard(graphic, props.onExport)
  useKeyScopeShortcuts(graphic)
  return (
    <div
      data-blocks-shortcuts=""
      data-gfx-key-scope=""
      className="flex h-full min-h-0 flex-col bg-surface text-text"
    >
      <Header graphic={graphic} onBackToDashboard={props.onBackToDashboard} onExport={props.onExport} />
      <GraphicMenuBar />
      <div className="flex shrink-0 flex-col gap-1 not-empty:p-1">
        {openingError && <ErrorBanner error={openingError} />}
        <MigrationWarnings />
      </div>
      <GraphicDock />
    </div>
  )
}
