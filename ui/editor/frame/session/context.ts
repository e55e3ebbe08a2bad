import { createContext } from 'react'
import { useNeeded } from '@/ui/shell/kit'
import type { EditorSession } from './session'

export const SessionContext = createContext<EditorSession | null>(null)

/** What only the window's own frame needs of the open project. */
export const useSession = () => useNeeded(SessionContext, 'useSession must be used within EditorLayout')
