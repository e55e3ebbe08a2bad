import { linesOf } from '@/host/ground/http'
import { askPc } from './ask'
import type { PcPlace } from './place'

/** What the PC tells while it works, as it would tell its own window. */
export interface PcNotice {
  event: string
  /** Of one job; without it all hear it. */
  key?: string
  payload?: unknown
}

interface LastLine {
  result?: unknown
  error?: string
  code?: string
}

/** Has the PC answer an operation of the bridge. It may take hours. */
export async function invokeAt(
  pc: PcPlace,
  operation: string,
  args: readonly unknown[],
  { onNotice, signal }: { onNotice?: (notice: PcNotice) => void; signal?: AbortSignal } = {},
): Promise<unknown> {
  const { body } = await askPc(pc, `/ipc/${encodeURIComponent(operation)}`, { json: { args }, signal })
  let last: LastLine = { error: 'Der PC hat die Verbindung abgebrochen.' }
  for await (const line of linesOf(body)) {
    if (!line.trim()) continue
    const said = JSON.parse(line) as LastLine & Partial<PcNotice>
    if (typeof said.event === 'string') onNotice?.(said as PcNotice)
    else last = said
  }
  if (last.error !== undefined) throw Object.assign(new Error(last.error), { code: last.code })
  return last.result
}
