import { execFile } from 'node:child_process'
import { readFile, readlink } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import { promisify } from 'node:util'
import { comfySettings } from './settings'

const SEARCH_TIMEOUT_MS = 3000
const MIB = 1024 ** 2

const read = (path: string) => readFile(path, 'utf8').catch(() => '')

interface CommandLine {
  args: readonly string[]
  cwd: string
}

/** Whether Python runs the server with our port here, and not something that only names its file. */
export function runsServer({ args: [program = '', ...rest], cwd }: CommandLine): boolean {
  const { root, port } = comfySettings()
  const at = rest.findIndex((argument) => !argument.startsWith('-'))
  const runsCode = rest.slice(0, at).some((option) => option === '-c' || option === '-m')
  if (!/python/i.test(basename(program)) || at < 0 || runsCode) return false
  const script = resolve(cwd, rest[at]!)
  const option = rest.indexOf('--port')
  const itsPort = option < 0 ? '8188' : rest[option + 1]
  return itsPort === port && (script.endsWith('/ComfyUI/main.py') || script === join(root, 'main.py'))
}

export async function isServerProcess(pid: number): Promise<boolean> {
  const [name, line, cwd] = await Promise.all([
    read(`/proc/${pid}/comm`),
    read(`/proc/${pid}/cmdline`),
    readlink(`/proc/${pid}/cwd`).catch(() => '/'),
  ])
  return /python/i.test(name) && runsServer({ args: line.split('\0').slice(0, -1), cwd })
}

/** Servers that somebody else started, most from a terminal in the server's folder. */
export async function foreignServerPids(): Promise<number[]> {
  const found = await promisify(execFile)('pgrep', ['-f', 'main.py'], {
    timeout: SEARCH_TIMEOUT_MS,
  }).catch(() => ({ stdout: '' }))
  const pids = found.stdout
    .split('\n')
    .map(Number)
    .filter((pid) => pid > 0 && pid !== process.pid)
  const isServer = await Promise.all(pids.map(isServerProcess))
  return pids.filter((_, index) => isServer[index])
}

/** In MiB: of the process's own box where it has one, else what it holds itself. */
export async function memoryOfPidMb(pid: number): Promise<number | null> {
  const group = /^0::(.*)$/m.exec(await read(`/proc/${pid}/cgroup`))?.[1]?.trim()
  // Any other group holds the whole session or this application.
  if (group?.endsWith('.scope') && group.includes('run-r')) {
    const bytes = Number(await read(`/sys/fs/cgroup${group}/memory.current`))
    if (bytes > 0) return Math.round(bytes / MIB)
  }
  const resident = /^VmRSS:\s+(\d+) kB/m.exec(await read(`/proc/${pid}/status`))?.[1]
  return resident ? Math.round(Number(resident) / 1024) : null
}
