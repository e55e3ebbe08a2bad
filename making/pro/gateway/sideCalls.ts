import type { AnalysisOrder, PlanRequest } from '@/making/analysis'
import type { Waiting } from './patience'
import { askGateway, isOk } from './request'

async function askJson<Answer>(path: string, question: Parameters<typeof askGateway>[1]): Promise<Answer> {
  const { status, body } = await askGateway(path, question)
  if (!isOk(status)) throw new Error(`${path} antwortete ${status}: ${body.slice(0, 300)}`)
  return JSON.parse(body) as Answer
}

export interface ReadRequest {
  prompt?: string
  /** "none" when it was not read. */
  read_by?: string
  sound_language?: string | null
  [field: string]: unknown
}

export const fetchRequestRead = (body: { prompt: string }, { signal }: Waiting = {}) =>
  askJson<{ request?: ReadRequest }>('/v1/pro/request/read', { json: body, signal })

interface AnalysisOrders {
  reference?: AnalysisOrder | null
  targets?: (AnalysisOrder | null)[]
}

/** For a first, quick look. The lengths are in seconds. */
export const fetchAnalysisSkim = (
  durations: readonly (number | null | undefined)[],
  { signal }: Waiting = {},
) =>
  askJson<AnalysisOrders>('/v1/pro/analysis-skim', {
    query: {
      target_durations: durations
        .map((seconds) => (Math.round((seconds || 0) * 100) / 100).toFixed(2))
        .join(','),
    },
    signal,
  })

export interface AnalysisPlan extends AnalysisOrders {
  kind?: string
  kind_why?: string
  [field: string]: unknown
}

export const fetchAnalysisPlan = (body: PlanRequest, { signal }: Waiting = {}) =>
  askJson<AnalysisPlan>('/v1/pro/analysis-plan', { json: body, signal })

export const fetchDirectorStep = <Answer = Record<string, unknown>>(
  body: { state: unknown; look: unknown; timeline: unknown; probe?: true },
  { signal, onBusy }: Waiting = {},
) => askJson<Answer>('/v1/pro/director/step', { json: body, signal, onBusy })

/** Tells how much pieces of music sound like the reference, and where their best part begins. */
export const rankMusic = (
  reference: readonly number[],
  candidates: readonly { id: string; url: string }[],
  { energy, signal }: Waiting & { energy?: Record<string, unknown> } = {},
) =>
  askJson<{ scores?: Record<string, number>; starts?: Record<string, number> }>('/v1/pro/music/rank', {
    json: { reference, candidates, energy },
    signal,
  })

export const cutOutPicture = (pictureBase64: string, { signal }: Waiting = {}) =>
  askJson<{ png_b64: string; width: number; height: number }>('/v1/pro/cutout', {
    json: { image_b64: pictureBase64 },
    signal,
  })

/** The rules of editing that the gateway goes by, for videos of these kinds. */
export const fetchPrinciples = async (keys: readonly string[] = [], { signal }: Waiting = {}) => {
  const query = keys.length > 0 ? { keys: keys.join(',') } : undefined
  const { text } = await askJson<{ text?: string }>('/v1/pro/principles', { query, signal })
  return text ?? ''
}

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
