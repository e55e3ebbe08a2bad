/*
 * Lets the page open, move, close and query the picture on a second screen. The handlers share one
 * `ExternalDisplay`, and with it its window and its queue of steps.
 */
import { handleAnswering } from '@/host/handlers'
import { ExternalDisplay } from './externalDisplay'

export function registerDisplayHandlers(app: ConstructorParameters<typeof ExternalDisplay>[0]) {
  const externalDisplay = new ExternalDisplay(app)
  handleAnswering('display:open', (_, displayId) => {
    console.log('[IPC] display:open', displayId ?? '')
    return externalDisplay.open(displayId)
  })
  handleAnswering('display:next', () => externalDisplay.next())
  handleAnswering('display:close', async () => {
    console.log('[IPC] display:close')
    // `close` brings no result of its own, so success is reported once it has finished.
    await externalDisplay.close()
    return { success: true as const }
  })
  handleAnswering('display:isActive', () => externalDisplay.isActive())
}
