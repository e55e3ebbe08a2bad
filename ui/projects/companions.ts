import type { HomeProjectEntry } from './entries'

export interface ProjectRenamed {
  projectId: string | null
  projectPath: string
  name: string
}

/** What else hangs on a project, such as its chats and runs, and has to follow what happens to it. */
interface ProjectCompanion {
  onListed?(entries: readonly HomeProjectEntry[]): void
  onCreated?(entry: HomeProjectEntry): void
  onRenamed?(renamed: ProjectRenamed): void
  /** Of a project, or of a folder with all of its projects. */
  onMoved?(from: string, to: string): void
  /** Something writes into a project in this folder and would lose it by a move. */
  isWorkingIn?(folder: string): boolean
  /** Stops and removes at once; `restore` takes that back while the deletion can be undone. */
  onDeleted?(entry: HomeProjectEntry): { stoppedRuns?: number; restore?: () => void }
}

const companions: ProjectCompanion[] = []

export const projectCompanions = (): readonly ProjectCompanion[] => companions

export function registerProjectCompanion(companion: ProjectCompanion): void {
  companions.push(companion)
}
