import { generateId } from '@/common/basics'
import type { CollaborationRole } from '@/common/collaboration'
import { withSlashes } from '@/common/media'
import { createStore } from '@/common/store'
import type { EditorContextValue } from '@/ui/editor/state'
import { lastOf } from './last'
import { CollaborationSession } from './session'

/** The session that the open project takes part in. */
export const currentSession = createStore<CollaborationSession | null>(null)

/** The addresses of a session that this computer holds. */
export const sharedLinks = createStore<Record<CollaborationRole, string> | null>(null)

const ID_KEY = 'zerquill_collaboration_id'
export const NAME_KEY = 'zerquill_collaboration_name'

function ownId(): string {
  const id = localStorage.getItem(ID_KEY) ?? generateId('user')
  localStorage.setItem(ID_KEY, id)
  return id
}

export async function startSession(editor: EditorContextValue, address: string, name: string) {
  const { currentProjectPath, projectId, projectManifest } = editor.view.get()
  if (!currentProjectPath || !projectId) throw new Error('Speichere das Projekt zuerst.')
  leave()
  const folder = withSlashes(currentProjectPath)
  const last = await lastOf(folder)
  const session = new CollaborationSession(editor, folder, { id: ownId(), name }, last, endSession)
  currentSession.set(session)
  try {
    // By its id, not by its name: many are called alike. Whoever gets its folder again has a copy beside the former one.
    await session.connect(address, projectManifest?.copied_from ?? projectId)
  } catch {
    endSession()
    throw new Error('Unter dieser Adresse antwortet niemand. Prüfe sie, und ob ihr im selben Netz seid.')
  }
}

function leave() {
  currentSession.get()?.end()
  currentSession.set(null)
}

/** Leaves the session; for everybody when it is held here. */
export function endSession() {
  leave()
  if (sharedLinks.get()) void globalThis.desktopApi?.collaboration.stop()
  sharedLinks.set(null)
}
