import { setTimeout as sleep } from 'node:timers/promises'
import { messageOf, onHostEvent } from '@/host/ground'
import { scanOrigins } from '@/host/projects'
import { askBackend } from './ask'

const BETWEEN_MS = 10_000
const TRIES = 12

async function softDeleteDuzRow(id: string) {
  try {
    const path = `/v1/dashboard/projects/${encodeURIComponent(id)}`
    const { isOk, status } = await askBackend(path, { method: 'DELETE' })
    return { success: isOk, status }
  } catch (error) {
    return { success: false, error: messageOf(error) }
  }
}

/** The trash is emptied at the start, before the backend is there. */
async function retire(id: string) {
  // Somebody may have a second copy of it.
  if ((await scanOrigins()).has(id)) return
  for (let tries = 0; tries < TRIES; tries++) {
    if ((await softDeleteDuzRow(id)).status !== undefined) return
    await sleep(BETWEEN_MS, undefined, { ref: false })
  }
}

/** A project that is gone for good would come back as one that was never imported. */
export const retireGoneProjects = () =>
  onHostEvent('importedProjectGone', ({ duzProjectId }) => retire(duzProjectId))
