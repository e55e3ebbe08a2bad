/*
 * Writes a scripted edit as a stream of server-sent events: headers, then the events one by one,
 * then any raw text. A client that leaves cuts a pause short, and the check at the top of the loop
 * then drops the remaining events.
 */
import type { ServerResponse } from 'node:http'
import { setTimeout as sleep } from 'node:timers/promises'
import type { ScriptedEdit } from './types'

/** Ends early when the client leaves. */
const pause = (response: ServerResponse, ms: number) =>
  Promise.race([sleep(ms), new Promise((resolve) => response.once('close', resolve))])

export async function sayEdit(response: ServerResponse, edit: ScriptedEdit) {
  const { events = [], status = 200, raw, crlf, pauseIn } = edit
  // Flushed at once, so the client sees the status even if no event follows.
  response.writeHead(status, { 'content-type': 'text/event-stream' }).flushHeaders()
  for (const { event, data } of events) {
    if (response.destroyed) return
    const lines = [
      `event: ${event}`,
      `data: ${typeof data === 'string' ? data : JSON.stringify(data)}`,
      '',
      '',
    ]
    const block = lines.join(crlf ? '\r\n' : '\n')
    if (pauseIn?.event !== event) {
      response.write(block)
      continue
    }
    // The cut falls mid-block, so the client has to join both halves to read the event.
    const middle = Math.floor(block.length / 2)
    response.write(block.slice(0, middle))
    await pause(response, pauseIn.ms)
    response.write(block.slice(middle))
  }
  if (raw) response.write(raw)
  if (!edit.staysOpen) response.end()
}
