import { send } from '@/host/ground/http'

const PROBE_TIMEOUT_MS = 1500

/** The port that a backend names in a line of its output. */
export function readPort(line: string, pattern: RegExp): number | null {
  const port = Number(pattern.exec(line)?.[1])
  return port > 0 ? port : null
}

/** Whether a server answers there and says that it is well. Never fails. */
export async function probeReady(
  baseUrl: string,
  path = '/health',
  within = PROBE_TIMEOUT_MS,
): Promise<boolean> {
  try {
    const { isOk, body } = await send({ url: baseUrl + path, within, redirects: 0 })
    body.on('error', () => {}).destroy()
    return isOk
  } catch {
    return false
  }
}
