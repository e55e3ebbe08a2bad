import { generateId } from '@/common/basics'
import { createStore, type EditorContextValue } from '@/ui/editor/state'
import { CollaborationSession } from './session'

/** The session that the open project takes part in. */
export const currentSession = createStore<CollaborationSession | null>(null)

const ID_KEY = 'zerquill_collaboration_id'
export const NAME_KEY = 'zerquill_collaboration_name'

function ownId(): string {
  const id = localStorage.getItem(ID_KEY) ?? generateId('user')
  localStorage.setItem(ID_KEY, id)
  return id
}

export async function startSession(editor: EditorContextValue, address: string, name: string) {
  const { currentProjectPath: folder, projectId } = editor.view.get()
  if (!folder || !projectId) throw new Error('Speichere das Projekt zuerst.')
  endSession()
  const session = new CollaborationSession(editor, folder, { id: ownId(), name })
  currentSession.set(session)
  try {
    // By its id, not by its name: many are called alike.
    await session.connect(address, projectId)
  } catch {
    endSession()
    throw new Error('Unter dieser Adresse antwortet niemand. Prüfe sie, und ob ihr im selben Netz seid.')
  }
}

export function endSession() {
  currentSession.get()?.end()
  currentSession.set(null)
}
