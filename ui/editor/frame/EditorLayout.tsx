/*
 * Builds the editor window around one session that lives as long as the layout and is started with
 * the project path. The session's phase decides what is shown: a choice of versions for an
 * unreadable project, a spinner while loading, and after that either one workspace panel or the
 * full frame. One command context, made from the session's editor, serves the shortcuts, the menu
 * and the components below, which also receive session, editor and playhead through contexts.
 */
import { useEffect, useRef, useState } from 'react'
import { pick } from '@/common/basics'
import { isEndless, isSameWork } from '@/common/editing'
import type { InspectorCategory } from '@/common/panels'
import { timelineEnd } from '@/common/timeline'
import { type CommandContext, WindowCommands } from '@/ui/editor/commands'
import { editorDialogs } from '@/ui/editor/features'
import { QuestionHost } from '@/ui/editor/kit'
import { EditorContext, PlayheadContext, useStoreSelector } from '@/ui/editor/state'
import { setEditorUiBridge } from '@/ui/editor/tables'
import { useOfferToMenu } from '@/ui/menu'
import { Spinner, TrialContext } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'
import './keys/frameExporter'
import { installShortcuts, menuCommandsOf } from './keys/shortcuts'
import { exitPreviewFullscreen } from './monitor/fullscreen'
import { Banners } from './panels/Banners'
import { OpenDialog } from './panels/OpenDialog'
import { PanelFrame } from './panels/PanelFrame'
import { WorkspacePanel } from './panels/WorkspacePanel'
import { SessionContext } from './session/context'
import { Recovery } from './session/recovery'
import { createEditorSession, type EditorSession } from './session/session'
import { workspaceOf } from './session/workspace'
import { EditorTopBar } from './topbar/TopBar'

interface EditorLayoutProps {
  projectPath: string
  compositionData?: null
  onBackToDashboard: () => void
}

function commandContextOf({ editor }: EditorSession): CommandContext {
  const inspect = (category: InspectorCategory) => () => {
    exitPreviewFullscreen()
    editor.setRightPanelTab('inspector')
    // The nonce makes a later request for the same category differ from the last one, so it can be
    // noticed as new.
    editor.setInspectorRequest({ category, nonce: Date.now() })
  }
  // Read once, when the context is built. Without its dialog an entry such as openExport is left
  // out altogether, while openAudioGain falls back to the inspector.
  const dialogs = editorDialogs()
  return {
    ...pick(editor, ['getState', 'playhead', 'dispatch', 'apply']),
    ui: {
      ...pick(editor, ['undo', 'redo', 'zoom', 'saveProject', 'saveProjectAs', 'resetLayout']),
      // Notes the place in the history, the state and the playhead, and returns a function that
      // goes back to them, for callers that try something out and may drop it. The history jumps
      // only if the work differs; tool, source, snapping and in and out points are set one by one.
      historyMark() {
        const { currentHistoryIndex: index } = editor.view.get()
        const before = editor.getState()
        const { playhead } = editor
        const [wasPlaying, time] = [playhead.playing, playhead.getTime()]
        return () => {
          // The last step may still be open.
          if (!isSameWork(before, editor.getState())) editor.jumpToHistory(index)
          // What follows are no steps of the history.
          editor.dispatch({ type: 'SET_TOOL_MODE', payload: { mode: before.toolMode } })
          editor.dispatch({ type: 'EXIT_TRIM_MODE' })
          editor.dispatch({ type: 'SET_SOURCE_MEDIA', payload: before.sourceMediaId ?? null })
          // Snapping has only a toggle here, so it is sent just when the setting differs; sent
          // regardless, it would turn an unchanged setting round.
          if (editor.getState().snapping !== before.snapping) editor.dispatch({ type: 'TOGGLE_SNAP' })
          editor.dispatch({ type: 'SET_TIMELINE_IN', payload: { time: before.timelineInPoint } })
          editor.dispatch({ type: 'SET_TIMELINE_OUT', payload: { time: before.timelineOutPoint } })
          // A film that was playing at the mark is left alone, since its old time has passed
          // anyway. Otherwise it is paused before the seek, so that it rests at the remembered
          // time and does not run on from there.
          if (wasPlaying) return
          playhead.pause()
          playhead.seek(time)
        }
      },
      // A getter, so that each reading measures the current tracks; a plain value would stay at
      // the length from when the context was built.
      get projectDuration() {
        return timelineEnd(editor.getState().tracks)
      },
      ...(dialogs.ExportDialog && { openExport: () => editor.setShowExportDialog(true) }),
      ...(dialogs.KeyboardShortcuts && { openShortcuts: () => editor.setShowKeyboardShortcuts(true) }),
      ...(dialogs.FindReplace && { openFindReplace: () => editor.setShowFindReplace(true) }),
      openSpeed(clip) {
        if (isEndless(clip)) editor.openTimeStretch?.(clip)
        else inspect('speed')()
      },
      openAudioGain: dialogs.AudioGain ? () => editor.setShowAudioGain(true) : inspect('audio'),
      toastError: (text: string) => globalToast.error(text),
      toastInfo: (text: string) => globalToast.info(text),
    },
  }
}

export function EditorLayout({ projectPath, onBackToDashboard }: EditorLayoutProps) {
  const [session] = useState(createEditorSession)
  const { editor } = session
  const phase = useStoreSelector(session.phase)
  const workspace = useStoreSelector(editor.view, ({ projectManifest }) => workspaceOf(projectManifest))
  // The ref follows the newest callback while `back` stays the same function. Without this, a
  // parent that passes a new function on each render would make the effect below start the session
  // again.
  const leave = useRef(onBackToDashboard)
  leave.current = onBackToDashboard
  const [back] = useState(() => () => leave.current())

  const [commands] = useState(() => commandContextOf(session))
  const [menuCommands] = useState(() => menuCommandsOf(commands, editor.view.get))
  useEffect(() => installShortcuts(commands), [commands])
  useOfferToMenu(menuCommands)
  // What start returns goes to React as the clean-up, which runs before a start with another path
  // and when the layout goes.
  useEffect(() => session.start(projectPath, back), [session, projectPath, back])
  // Emptied when the layout goes, so that the bridge does not go on pointing to an editor that is
  // no longer shown.
  useEffect(() => {
    setEditorUiBridge(editor)
    return () => setEditorUiBridge(null)
  }, [editor])

  // Hooks have to stay above this line: the returns from here on depend on the phase, and React
  // needs the same hooks in the same order on each render.
  if (phase.kind === 'unreadable')
    return (
      <Recovery
        error={phase.error}
        versions={phase.versions}
        onChoose={session.chooseVersion}
        onBack={back}
      />
    )
  // QuestionHost is mounted here too, so that a question can be shown while the project is still
  // loading.
  if (phase.kind === 'loading')
    return (
      <div className="flex h-full items-center justify-center bg-surface">
        <Spinner size={40} />
        <QuestionHost />
      </div>
    )
  return (
    <SessionContext value={session}>
      <EditorContext value={editor}>
        <WindowCommands value={commands}>
          <TrialContext value={editor.beginGesture}>
            <PlayheadContext value={editor.playhead}>
              <div className="flex h-full flex-col bg-surface text-text">
                {workspace ? (
                  <WorkspacePanel workspace={workspace} onBackToDashboard={back} />
                ) : (
                  <>
                    <Banners onBackToDashboard={back} />
                    <EditorTopBar onBackToDashboard={back} />
                    <PanelFrame />
                  </>
                )}
              </div>
              <OpenDialog />
              <QuestionHost />
            </PlayheadContext>
          </TrialContext>
        </WindowCommands>
      </EditorContext>
    </SessionContext>
  )
}
