/** Uploads take a while: what the cloud says within this time of a save here is that save. */
const SAME_SAVE_MS = 10 * 60_000

const keyOf = (projectId: string) => `zq_cloud_revision_${projectId}`

/** The last state of a project that this computer has sent to the cloud or taken from there. */
export const seenRevision = (projectId: string): number | null =>
  Number(localStorage.getItem(keyOf(projectId))) || null

export function rememberRevision(projectId: string, revision: number): void {
  try {
    localStorage.setItem(keyOf(projectId), String(revision))
  } catch {
    // without room for it, the user is asked once more
  }
}

interface InCloud {
  projectId: string
  revision: number
  updatedAt: number
}

/** Whether another computer has gone on with a project. Earlier versions did not write down what they had seen. */
export function isNewerThere({ projectId, revision, updatedAt }: InCloud, lastSaved?: string): boolean {
  const seen = seenRevision(projectId)
  if (seen !== null) return revision > seen
  const savedAt = Date.parse(lastSaved ?? '')
  if (updatedAt > savedAt + SAME_SAVE_MS) return true
  if (savedAt) rememberRevision(projectId, revision)
  return false
}
