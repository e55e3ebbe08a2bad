import { setTimeout as sleep } from 'node:timers/promises'
import { app } from './context'

const ASKED_EVERY = 100
const PATIENCE = 3000

/** As when its window is closed: a page with unsaved work begins to save it, and objects as long as it has any. */
const HAS_WORK = "!dispatchEvent(new Event('beforeunload', { cancelable: true }))"

/** The computer may be shutting down, where nobody can answer a question. */
export async function saveOpenWork() {
  const window = app.mainWindow
  const end = Date.now() + PATIENCE
  while (window && !window.closed && Date.now() < end && (await window.evaluate<boolean>(HAS_WORK)))
    await sleep(ASKED_EVERY)
}
