import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { linesOf, send } from '@/host/ground/http'
import { systemFolder } from '@/host/paths'

const HEALTH_TIMEOUT_MS = 1500

interface PcHost {
  port: number
  token: string
}

/** The program that works for other devices on this PC, when it runs. */
async function findPcHost(): Promise<PcHost | null> {
  if (process.env.ZQ_PC_HOST === '1') return null
  const file = process.env.ZQ_PC_HOST_FILE || join(systemFolder('userData'), 'pc-host.json')
  try {
    return JSON.parse(await readFile(file, 'utf8'))
  } catch {
    return null
  }
}

const ask = ({ port, token }: PcHost, path: string, more: object = {}) =>
  send({
    url: `http://127.0.0.1:${port}${path}`,
    headers: { Authorization: `Bearer ${token}`, 'X-ZQ-Role': 'pc', 'Content-Type': 'application/json' },
    ...more,
  })

/** The way to that program, which owns what both would otherwise start twice. */
export const hostLink = {
  async alive(): Promise<boolean> {
    const host = await findPcHost()
    if (!host) return false
    try {
      const answer = await ask(host, '/health', { within: HEALTH_TIMEOUT_MS })
      answer.body.resume()
      return answer.status === 200
    } catch {
      return false
    }
  },

  /** Its answer to an operation of the bridge, or its failure with message and code. */
  async invoke(operation: string, args: readonly unknown[]): Promise<unknown> {
    const host = await findPcHost()
    if (!host) throw new Error('PC host is not running')
    const body = JSON.stringify({ args })
    const answer = await ask(host, `/ipc/${encodeURIComponent(operation)}`, { method: 'POST', body })
    let last = '{}'
    for await (const line of linesOf(answer.body)) if (line.trim()) last = line
    const { result, error, code } = JSON.parse(last) as { result?: unknown; error?: string; code?: string }
    if (error !== undefined) throw Object.assign(new Error(error), { code })
    return result
  },
}
