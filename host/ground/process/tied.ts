import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { onlyFiles } from './onlyFiles'

const running = new Set<ChildProcess>()

/** Linux ends a program with its parent when asked to. */
const SETPRIV = '/usr/bin/setpriv'
const diesWithUs = (program: string, args: readonly string[]): [string, string[]] =>
  process.platform === 'linux' && existsSync(SETPRIV)
    ? [SETPRIV, ['--pdeathsig', 'KILL', program, ...args]]
    : [program, [...args]]

/** How it ends when the program itself can't be started. */
const NOT_STARTED: Record<number, string> = { 126: 'EACCES', 127: 'ENOENT' }

/** Ends every program started here. Happens by itself when the host exits. */
export function killRunningPrograms() {
  for (const child of running) child.kill('SIGKILL')
}
process.once('exit', killRunningPrograms)

/** Starts a program that never outlives the host, however that ends. */
export function spawnTied(program: string, args: readonly string[], options: SpawnOptions): ChildProcess {
  const [file, list] = diesWithUs(program, onlyFiles(program, args))
  const child = spawn(file, list, { windowsHide: true, ...options })
  running.add(child)
  child.on('error', () => running.delete(child))
  child.on('exit', () => running.delete(child))
  // Input that reaches a program which has just ended would end the host.
  child.stdin?.on('error', () => {})
  return child
}

/** Why a tied program did not even start, told from how it ended; null when it ran. */
export function startFailure(program: string, code: number | null, errorText: string): string | null {
  const reason = errorText.startsWith('setpriv: ') && NOT_STARTED[code ?? 0]
  return reason ? `spawn ${program} ${reason}` : null
}
