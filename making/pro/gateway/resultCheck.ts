import type { Waiting } from './patience'
import { askGateway, isOk } from './request'

/** Has frames of a finished film compared with what its plan meant. */
export async function askResultCheck<Answer>(
  requestId: string,
  json: object,
  { signal }: Waiting = {},
): Promise<Answer> {
  const path = `/v1/pro/runs/${encodeURIComponent(requestId)}/result-check`
  const { status, body } = await askGateway(path, { json, signal })
  if (!isOk(status)) throw new Error(`Ergebnisprüfung antwortete ${status}`)
  return JSON.parse(body) as Answer
}
