import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { inTime } from '@/common/async'

/** What a killed process may still take to be gone. */
const LAST_MOMENT_MS = 1000

export const hasEnded = ({ exitCode, signalCode }: ChildProcess): boolean =>
  exitCode !== null || signalCode !== null

function force(child: ChildProcess) {
  if (process.platform !== 'win32') return void child.kill('SIGKILL')
  // There a server's own children would stay behind.
  spawn('taskkill', ['/pid', String(child.pid), '/f', '/t'], { windowsHide: true, stdio: 'ignore' }).on(
    'error',
    () => {},
  )
}

/** Asks a child to end, and ends it when it takes too long. Comes back when it is gone. */
export async function endProcess(child: ChildProcess, graceMs = 5000): Promise<void> {
  if (hasEnded(child) || child.pid === undefined) return
  const gone = once(child, 'exit').then(() => true)
  child.kill('SIGTERM')
  if (await inTime(gone, graceMs, () => false)) return
  force(child)
  await inTime(gone, LAST_MOMENT_MS, () => false)
}
