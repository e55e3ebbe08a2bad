import { createContext, useContext } from 'react'
import type { EditorSession } from './session'

export const SessionContext = createContext<EditorSession | null>(null)

/** What only the window's own frame needs of the open project. */
export function useSession(): EditorSession {
  const session = useContext(SessionContext)
  if (!session) throw new Error('useSession must be used within EditorLayout')
  return session
}
