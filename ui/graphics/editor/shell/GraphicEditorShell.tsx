import { useCallback, useEffect, useRef, useState } from 'react'
import type { WorkspaceProps } from '@/ui/editor/features'
import { useEditorSelector } from '@/ui/editor/state'
import { ErrorBanner } from '@/ui/shell/kit'
import { GraphicDock } from '../dock'
import { useGraphicKeyboard, useKeyScopeShortcuts } from '../keys'
import { GraphicMenuBar } from '../menus'
import '../panels'
import { useClampPlayheadToComp, useGraphicEditor, useSpaceTapPlayback } from '../editing'
import { graphicViewStore } from '../view'
import { Header } from './Header'
import { useGraphicDocumentBootstrap } from './opening'
import { useRightPanelTabSync } from './rightTab'

/** What the conversion of an older project could not take along. */
function MigrationWarnings() {
  const warnings = useEditorSelector((state) => state.graphicMigrationWarnings)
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

export function GraphicEditorShell(props: WorkspaceProps) {
  // A store outlives the window: what another project selected means nothing here.
  useState(graphicViewStore.reset)
  const graphic = useGraphicEditor()
  const openingError = useGraphicDocumentBootstrap()
  useRightPanelTabSync(props.rightPanelTab, props.onChangeRightPanelTab)
  useClampPlayheadToComp(graphic.comp)
  useSpaceTapPlayback(graphic.comp)
  useEffect(() => graphicViewStore.reset, [])
  const { onExport } = props
  const latestExport = useRef(onExport)
  latestExport.current = onExport
  useGraphicKeyboard(
    graphic,
    useCallback(() => latestExport.current(), []),
  )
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
