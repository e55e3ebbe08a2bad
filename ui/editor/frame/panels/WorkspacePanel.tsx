/*
 * Draws the editor that a workspace loads and wires it to the shared state, so it can ask for the
 * export dialog and read or switch the right panel's tab. Each new attempt of the guard changes
 * the key and mounts the content afresh.
 */
import type { ComponentType } from 'react'
import { editorDialogs, type Workspace, type WorkspaceProps } from '@/ui/editor/features'
import { PanelGuard } from '@/ui/editor/kit'
import { useEditor, useEditorView } from '@/ui/editor/state'
import { lazyOf } from './LazyPanel'

interface WorkspacePanelProps {
  workspace: Workspace
  onBackToDashboard: () => void
}

function Content({ workspace, onBackToDashboard }: WorkspacePanelProps) {
  const { setShowExportDialog, setRightPanelTab } = useEditor()
  const rightPanelTab = useEditorView((view) => view.rightPanelTab)
  // `load` is handed on itself, not in a new arrow function, so `lazyOf` sees the same function at
  // each render.
  const Shown = lazyOf(workspace.load as () => Promise<ComponentType>) as ComponentType<WorkspaceProps>
  // A request to export is dropped when no `ExportDialog` is registered.
  return (
    <Shown
      onBackToDashboard={onBackToDashboard}
      onExport={() => editorDialogs().ExportDialog && setShowExportDialog(true)}
      rightPanelTab={rightPanelTab}
      onChangeRightPanelTab={setRightPanelTab}
    />
  )
}

/** A project that is no film, in the editor that its feature brings. */
export const WorkspacePanel = (props: WorkspacePanelProps) => (
  <PanelGuard name="workspace">{(attempt) => <Content {...props} key={attempt} />}</PanelGuard>
)
