import { app } from './context'

/** The computer may be shutting down, where nobody can answer a question. */
export const saveOpenWork = async () => app.mainWindow?.settleWork()
