import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { promisify } from 'node:util'
import { succeeds } from '@/common/async'

const SYSTEMD_RUN = '/usr/bin/systemd-run'

function boxOptions(): string[] {
  const { COMFYUI_MEMORY_HIGH, COMFYUI_MEMORY_MAX } = process.env
  return [
    ...['--user', '--scope', '--quiet', '--collect'],
    ...['-p', `MemoryHigh=${COMFYUI_MEMORY_HIGH || '34G'}`],
    ...['-p', `MemoryMax=${COMFYUI_MEMORY_MAX || '38G'}`],
    ...['-p', 'OOMPolicy=continue', '--'],
  ]
}

/** The program is there on machines without a service manager of the user, and then starts nothing. */
const canBox = async () => {
  if (process.platform !== 'linux' || !existsSync(SYSTEMD_RUN)) return false
  return succeeds(promisify(execFile)(SYSTEMD_RUN, [...boxOptions(), 'true'], { timeout: 5000 }))
}

/** Puts a command into a box of its own: when the memory runs out, it ends alone. */
export async function boxedCommand(program: string, args: readonly string[]): Promise<[string, string[]]> {
  if (!(await canBox())) return [program, [...args]]
  return ['systemd-run', [...boxOptions(), program, ...args]]
}
