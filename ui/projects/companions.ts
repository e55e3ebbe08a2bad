import type { HomeProjectEntry } from './entries'
import type { Removal } from './plans'

export interface ProjectRenamed {
  projectId: string | null
  projectPath: string
  name: string
}

export type Place = Pick<HomeProjectEntry, 'id' | 'path'>

/** What else hangs on a project, such as its chats and runs, and has to follow what happens to it. */
interface ProjectCompanion {
  onListed?(entries: readonly HomeProjectEntry[]): void
  onCreated?(entry: HomeProjectEntry): void
  /** Of a project, or of a folder with all of its projects. */
  onMoved?(from: string, to: string): void
  /** Something writes into a project in this folder and would lose it by a move. */
  isWorkingIn?(folder: string): boolean
  /** Stops and hides at once, also for the second time; `onReturned` brings it back. */
  onDeleted?(entry: Place): { stoppedRuns?: number }
  /** Its folder is about to go to the trash: what belongs to the project goes along. */
  onLeaving?(entry: Place): Promise<void>
  /** It is there again, or was never removed. */
  onReturned?(entry: Place): void | Promise<void>
  /** Its folder has gone: removes what it has outside of this disk. */
  onRemoved?(entry: Removal): Promise<void>
  /** It was deleted for good and is there again. */
  onFoundAgain?(entry: HomeProjectEntry): void
}

const companions: ProjectCompanion[] = []

export const projectCompanions = (): readonly ProjectCompanion[] => companions

export function registerProjectCompanion(companion: ProjectCompanion): void {
  companions.push(companion)
}
