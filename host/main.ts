import { mkdirSync } from 'node:fs'
import { mayFail, messageOf } from '@/common/basics'
import { systemFolder } from '@/host/paths'
import { claimSingleInstance, findRunningInstance } from '@/platform/shell/singleInstance'
import { readEnvironment } from './environment'

const NOBODY_RUNS = 3

readEnvironment()

// The backends that we wrote run in a second process, from the same script.
if (process.argv[2] === 'account-backend') {
  const { runAccountBackend } = await import('@/host/engines/account')
  await runAccountBackend(process.argv.slice(3))
  process.exit(0)
}

// The start script asks before it builds: the pages of a running copy stay as they are.
const onlyHandsOver = process.argv.includes('--hand-over')
const userData = systemFolder('userData')
mayFail('[Main] The user-data folder could not be made:', () => {
  // Accounts, page storage and logs are nobody else's business on this machine.
  mkdirSync(userData, { recursive: true, mode: 0o700 })
})

const running = onlyHandsOver
  ? await findRunningInstance(userData)
  : await claimSingleInstance(userData, () => {
      void import('@/host/app').then(({ focusMainWindow }) => focusMainWindow())
    })
if (running) {
  console.error('[Main] Another instance of this app is already running — exiting.')
  if (running.pid) {
    console.error('[Main] Its window has been focused instead. If you cannot see one,')
    console.error(`[Main] end that instance with: kill ${running.pid}`)
  } else console.error('[Main] It does not answer. End it before you start another one.')
  process.exit(0)
}
if (onlyHandsOver) process.exit(NOBODY_RUNS)

const { startApplication } = await import('@/host/app')
try {
  await startApplication()
  process.send?.({ kind: 'ready' })
} catch (error) {
  console.error('[Main] Start failed:', error)
  console.error(`\nZerquill konnte nicht starten: ${messageOf(error)}`)
  process.exit(1)
}
