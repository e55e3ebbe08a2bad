import { type RunJob, RunToastStack, runRegistry } from '@/ui/ai/runs'
import type { PageState } from './pageSwitch'

interface RunToastsProps {
  page: PageState
  onOpenProject: (path: string) => void
  onBack: () => void
}

/** The runs out of sight, and the way to where their result is seen: a project, or a chat of the home page. */
export function RunToasts({ page: { view, projectPath }, onOpenProject, onBack }: RunToastsProps) {
  const open = (job: RunJob) => {
    runRegistry.requestOpen(job.projectPath ?? { chatId: job.chatId })
    if (!job.projectPath) return view === 'dashboard' ? undefined : onBack()
    if (view === 'dashboard' || projectPath !== job.projectPath) onOpenProject(job.projectPath)
  }
  return <RunToastStack onOpen={open} />
}
