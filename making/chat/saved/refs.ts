import type { SaveRef } from './types'

interface RunInfo {
  referencePath?: string | null
  targetPaths?: readonly (string | null)[]
  uploadNames?: readonly string[]
  prompt?: string
}

interface StepData {
  request_id?: unknown
  index?: unknown
  filename?: unknown
  source?: unknown
}

const text = (value: unknown) => (typeof value === 'string' && value ? value : null)

/** Under which name the gateway keeps an analysis; videos are counted from 1. */
export function analysisPart(eventName: string, index?: unknown): string {
  if (eventName === 'reference_analyzed') return 'reference'
  const number = Number(index) || 1
  return number <= 1 ? 'target' : `target-${number}`
}

/** What people can save of a step that a run reports; null for what can't be saved. */
export function saveRefFor(eventName: string, data: StepData, run: RunInfo): SaveRef | null {
  const requestId = text(data.request_id)
  if (!requestId) return null
  const { referencePath = null, targetPaths = [], uploadNames = [], prompt = '' } = run
  if (eventName === 'editing_plan')
    return { kind: 'editing_plan', requestId, part: 'plan', referencePath, targetPaths, uploadNames, prompt }
  if (eventName === 'reference_analyzed') {
    // It came from what is saved already.
    if (data.source === 'style') return null
    const part = analysisPart(eventName)
    return { kind: 'reference_analysis', requestId, part, videoPath: referencePath, fileName: null, prompt }
  }
  if (eventName !== 'target_analyzed') return null
  const at = (Number(data.index) || 1) - 1
  return {
    kind: 'target_analysis',
    requestId,
    part: analysisPart(eventName, data.index),
    videoPath: targetPaths[at] ?? null,
    fileName: text(data.filename) ?? uploadNames[at] ?? null,
    prompt,
  }
}
