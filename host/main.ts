import { systemFolder } from '@/host/paths'
import { claimSingleInstance } from '@/platform/shell/singleInstance'
import { readEnvironment } from './environment'

readEnvironment()

const running = await claimSingleInstance(systemFolder('userData'), () => {
  void import('@/host/app').then(({ focusMainWindow }) => focusMainWindow())
})
if (running) {
  console.error('[Main] Another instance of this app is already running — exiting.')
  console.error('[Main] Its window has been focused instead. If you cannot see one,')
  console.error(`[Main] end that instance with: kill ${running.pid}`)
  process.exit(0)
}

const { startApplication } = await import('@/host/app')
await startApplication()
process.send?.({ kind: 'ready' })
