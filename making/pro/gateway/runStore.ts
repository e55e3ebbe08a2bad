import { jsonOrNull } from '@/common/basics'
import { askGateway, detailOf, isOk } from './request'

const pathOf = (requestId: string, part?: string) =>
  `/v1/pro/runs/${encodeURIComponent(requestId)}${part ? `/parts/${encodeURIComponent(part)}` : ''}`

/** Null when nobody can tell. */
export async function proRunExists(requestId: string | null | undefined): Promise<boolean | null> {
  if (!requestId) return null
  const answer = await askGateway(pathOf(requestId)).catch(() => null)
  if (answer?.status === 404) return false
  return answer && isOk(answer.status) ? true : null
}

interface FoundRun {
  request_id: string
  [field: string]: unknown
}

async function findRun(path: string, question: Parameters<typeof askGateway>[1]): Promise<FoundRun | null> {
  const answer = await askGateway(path, question).catch(() => null)
  const found = answer && isOk(answer.status) ? jsonOrNull<FoundRun>(answer.body) : null
  return found?.request_id ? found : null
}

export const findLatestProRun = async (fileName: string | null | undefined): Promise<FoundRun | null> =>
  fileName ? findRun('/v1/pro/runs/latest', { query: { target_filename: fileName } }) : null

export const matchRunByPlan = async (
  fileName: string | null | undefined,
  planText: string | null | undefined,
): Promise<FoundRun | null> =>
  fileName && planText
    ? findRun('/v1/pro/runs/match', { json: { target_filename: fileName, plan_text: planText } })
    : null

const refusal = (status: number, text: string) => new Error(`Gateway ${status}: ${detailOf(text, 300)}`)

/** What the gateway keeps of a run: "reference", "target", "target-2" and so on, "plan", "style". */
export async function fetchRunPart(requestId: string, part: string): Promise<unknown> {
  const { status, body } = await askGateway(pathOf(requestId, part))
  if (!isOk(status)) throw refusal(status, body)
  try {
    return JSON.parse(body)
  } catch {
    throw new Error(`run part ${part} is not JSON: ${body.slice(0, 200)}`)
  }
}

export async function fetchRunVideo(requestId: string, part: string): Promise<Blob> {
  const path = pathOf(requestId, `${part}-video`)
  const { status, body } = await askGateway<Uint8Array<ArrayBuffer>>(path, { responseType: 'arraybuffer' })
  if (!isOk(status)) throw refusal(status, new TextDecoder().decode(body))
  return new Blob([body], { type: 'video/mp4' })
}
