import { isOwnRevision, knowsRevisions, rememberRevision } from '@/ui/projects'
import type { CloudProjectSummary } from './cloudApi'

/** Uploads take a while: what the cloud says within this time of a save here is that save. */
const SAME_SAVE_MS = 10 * 60_000

type InCloud = Pick<CloudProjectSummary, 'projectId' | 'revision' | 'updatedAt'>

/** Whether another computer has gone on with a project. Earlier versions did not write down what they had seen. */
export function isNewerThere({ projectId, revision, updatedAt }: InCloud, lastSaved?: string): boolean {
  if (isOwnRevision(projectId, revision)) return false
  if (knowsRevisions(projectId)) return true
  const savedAt = Date.parse(lastSaved ?? '')
  if (updatedAt > savedAt + SAME_SAVE_MS) return true
  if (savedAt) rememberRevision(projectId, revision)
  return false
}
