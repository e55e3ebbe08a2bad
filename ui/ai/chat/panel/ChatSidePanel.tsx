import { useState } from 'react'
import { attempt } from '@/common/basics'
import { AGENT_REVIEW_KEY, readAgentReviewMode } from '@/making/agent'
import { type ChatListEntry, projectChatId } from '@/making/chat/storage'
import { currentProject } from '@/making/world/projects'
import { useEditor, useEditorSelector, useEditorView, useStoreSelector } from '@/ui/editor/state'
import { deleteProjects } from '@/ui/projects'
import { EmptyState, IconButton } from '@/ui/shell/kit'
import { AIChatSection } from './AIChatSection'

/** Whether changes are shown before they happen. */
function ReviewSwitch() {
  const [isOn, setOn] = useState(readAgentReviewMode)
  return (
    <IconButton
      icon="rate_review"
      pressed={isOn}
      title={isOn ? 'Änderungen werden vor dem Anwenden gezeigt' : 'Änderungen werden sofort angewendet'}
      onClick={() => {
        setOn(!isOn)
        // It holds as long as the panel.
        attempt(() => localStorage.setItem(AGENT_REVIEW_KEY, String(!isOn)))
      }}
    />
  )
}

function deleteProjectOf({ projectId, projectPath = null, projectName, title }: ChatListEntry): boolean {
  if (projectId)
    void deleteProjects([{ id: projectId, path: projectPath, name: projectName || title }]).finish()
  return true
}

export function ChatSidePanel() {
  const { undo, redo } = useEditor()
  const projectId = useEditorView((view) => view.projectId)
  const isGraphic = useEditorView((view) => view.projectManifest?.project_type === 'graphic')
  const agent = useStoreSelector(currentProject)
  // What is ordered beside a film has its shape.
  useEditorSelector(({ canvasSettings }) => canvasSettings)
  if (!projectId)
    return (
      <EmptyState icon="forum" message="Kein Projekt geöffnet — jeder Chat gehört zu einem Projekt.">
        <p className="mt-1 text-xs">
          Öffne ein Projekt aus dem Dashboard. Kompositionen und noch nicht heruntergeladene Cloud-Projekte
          haben keinen eigenen Chat.
        </p>
      </EmptyState>
    )
  return (
    <AIChatSection
      isGraphic={isGraphic}
      pinnedChatId={projectChatId(projectId)}
      agent={agent}
      lockedProjectId={projectId}
      onDeleteProjectChat={deleteProjectOf}
      headerExtras={<ReviewSwitch />}
      onUndo={undo}
      onRedo={redo}
    />
  )
}
