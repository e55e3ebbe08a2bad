import { failureOf, lineReader, type RunOptions, runProgram } from '@/host/ground/process'
import { canRenew, findProgram, type Program, renewProgram } from './program'
import { outsideProxy } from './proxy'

export type SetupPhase = 'install' | 'update'

export interface RunSteps {
  signal?: AbortSignal
  /** The program is being set up: that takes a while. */
  onPhase?: (phase: SetupPhase) => void
  onLine?: (line: string) => void
  timeoutMs?: number
}

/** What a site refuses or does not have stays so with every version, and so does a network that is away. */
const FINAL =
  /^E\w+$|sign in to confirm|not a bot|HTTP Error (404|410|429)|too many requests|private video|video unavailable|not one video/i

/** The settings that users keep for their own downloads must not change ours. */
const ALWAYS = ['--ignore-config', '--no-warnings', '--socket-timeout', '30']

/** Companies that have a proxy let nothing out beside it. */
const hasProxy = () =>
  Object.entries(process.env).some(([name, value]) => /^(https?|all)_proxy$/i.test(name) && value)

/** Nothing goes past the proxy, whatever the system leaves out of it: usually this machine and the own network. */
const throughProxy = async () => ({
  args: hasProxy() ? [] : ['--proxy', await outsideProxy()],
  env: { ...process.env, no_proxy: '', NO_PROXY: '' },
})

/** The last line in which it names an error says most; from our proxy, it is why a site isn't reached. */
export const lastError = (stderr: string): string | undefined =>
  stderr
    .split('\n')
    .findLast((line) => line.startsWith('ERROR:'))
    ?.replace(/^ERROR:\s*/, '')
    .replace(/.*Tunnel connection failed: 502 (E\w+).*/, '$1')
    .trim()

async function runOnce({ command, args: first }: Program, args: readonly string[], steps: RunSteps) {
  const { signal, onLine, timeoutMs } = steps
  const options: RunOptions = { signal, timeoutMs, maxOutput: 64 * 1024 ** 2, graceMs: 2000 }
  if (onLine) options.onOutput = lineReader(onLine)
  const { args: proxy, env } = await throughProxy()
  const result = await runProgram(command, [...first, ...ALWAYS, ...proxy, ...args], { ...options, env })
  signal?.throwIfAborted()
  const failure = failureOf('yt-dlp', result)
  if (failure) throw new Error((result.code && lastError(result.stderr)) || failure)
  return result.stdout.toString('utf8')
}

let renewed = false

/** Runs the downloader; it is set up first where there is none, and renewed once when it fails. */
export async function runDownloader(args: readonly string[], steps: RunSteps = {}): Promise<string> {
  const { signal, onPhase } = steps
  const setUp = (phase: SetupPhase) => {
    renewed = true
    onPhase?.(phase)
    return renewProgram({ signal }).catch((error) => {
      renewed = false
      throw error
    })
  }
  const program = (await findProgram()) ?? (await setUp('install'))
  try {
    return await runOnce(program, args, steps)
  } catch (error) {
    if (signal?.aborted || renewed || !canRenew() || FINAL.test((error as Error).message)) throw error
    return runOnce(await setUp('update').catch(() => program), args, steps)
  }
}
