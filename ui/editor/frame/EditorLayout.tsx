import { useEffect, useRef, useState } from 'react'
import type { MenuNeed } from '@/common/menu'
import { timelineEnd } from '@/common/timeline'
import { QuestionHost } from '@/ui/editor/kit'
import { EditorContext, PlayheadContext, useStoreSelector } from '@/ui/editor/state'
import { setEditorUiBridge } from '@/ui/editor/tables'
import { useOfferToMenu } from '@/ui/menu'
import { Spinner } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import './keys/frameExporter'
import { seekingEdits } from './keys/seekingEdits'
import { installShortcuts } from './keys/shortcuts'
import { OpenDialog } from './panels/OpenDialog'
import { PanelFrame } from './panels/PanelFrame'
import { DIALOGS } from './panels/panels'
import { SessionContext } from './session/context'
import { Recovery } from './session/recovery'
import { createEditorSession, type EditorSession } from './session/session'
import { EditorTopBar } from './topbar/TopBar'

export interface EditorLayoutProps {
  projectPath: string
  compositionData?: null
  onBackToDashboard: () => void
}

function useShortcuts({ editor }: EditorSession) {
  useEffect(() => {
    const { playhead } = editor
    const inspect = (category: string) => () => {
      editor.setRightPanelTab('inspector')
      editor.setInspectorRequest({ category, nonce: Date.now() })
    }
    return installShortcuts({
      getState: editor.getState,
      playhead,
      ...seekingEdits(editor),
      ui: {
        undo: editor.undo,
        redo: editor.redo,
        zoom: editor.zoom,
        get projectDuration() {
          return timelineEnd(editor.getState().tracks)
        },
        saveProject: editor.saveProject,
        saveProjectAs: editor.saveProjectAs,
        ...(DIALOGS.ExportDialog && { openExport: () => editor.setShowExportDialog(true) }),
        ...(DIALOGS.KeyboardShortcuts && { openShortcuts: () => editor.setShowKeyboardShortcuts(true) }),
        openSpeed: inspect('speed'),
        openAudioGain: inspect('audio'),
        toastError: (text: string) => globalToast.error(text),
      },
    })
  }, [editor])
}

const MENU_NEEDS: readonly MenuNeed[] = [
  'editor',
  ...(DIALOGS.ExportDialog ? (['export'] as const) : []),
  ...(DIALOGS.KeyboardShortcuts ? (['shortcuts'] as const) : []),
]

/** The editor window of one open project. */
export function EditorLayout({ projectPath, onBackToDashboard }: EditorLayoutProps) {
  const [session] = useState(createEditorSession)
  const { editor } = session
  const phase = useStoreSelector(session.phase, (current) => current)
  const leave = useRef(onBackToDashboard)
  leave.current = onBackToDashboard
  const [back] = useState(() => () => leave.current())

  useShortcuts(session)
  useOfferToMenu(MENU_NEEDS)
  useEffect(() => session.start(projectPath, back), [session, projectPath, back])
  useEffect(() => {
    setEditorUiBridge(editor)
    return () => setEditorUiBridge(null)
  }, [editor])

  if (phase.kind === 'unreadable')
    return (
      <Recovery
        error={phase.error}
        versions={phase.versions}
        onChoose={session.chooseVersion}
        onBack={back}
      />
    )
  if (phase.kind === 'loading')
    return (
      <div className="flex h-full items-center justify-center bg-surface">
        <Spinner size={40} />
      </div>
    )
  return (
    <SessionContext value={session}>
      <EditorContext value={editor}>
        <PlayheadContext value={editor.playhead}>
          <div className="flex h-full flex-col bg-surface text-text">
            <EditorTopBar onBackToDashboard={back} />
            <PanelFrame />
          </div>
          <OpenDialog />
          <QuestionHost />
        </PlayheadContext>
      </EditorContext>
    </SessionContext>
  )
}
