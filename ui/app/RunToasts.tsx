import { useEffect } from 'react'
import { requestOpenChatTab } from '@/making/chat/handoff'
import { type RunJob, runRegistry } from '@/making/runs'
import { askBeforeClosing, RunToastStack } from '@/ui/ai/runs'
import { getEditorUiBridge } from '@/ui/editor/tables'
import type { PageState } from './pageSwitch'

interface RunToastsProps {
  page: PageState
  onOpenProject: (path: string) => void
  onBack: () => void
}

/** The runs out of sight, and the way to where their result is seen: a project, or a chat of the home page. */
export function RunToasts({ page: { view, projectPath }, onOpenProject, onBack }: RunToastsProps) {
  useEffect(askBeforeClosing, [])
  const open = (job: RunJob) => {
    const isOpen = view === 'editor' && projectPath === job.projectPath
    if (isOpen) return getEditorUiBridge()?.setRightPanelTab('ai')
    runRegistry.requestOpen(job.projectPath ?? { chatId: job.chatId })
    if (!job.projectPath) return view === 'dashboard' ? undefined : onBack()
    requestOpenChatTab(sessionStorage, job)
    onOpenProject(job.projectPath)
  }
  return <RunToastStack onOpen={open} />
}
