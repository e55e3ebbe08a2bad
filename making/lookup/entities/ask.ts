import { jsonOrNull } from '@/common/basics'
import type { VisionQuestion } from '@/host/bridge'

/** Asks a model that sees; it may raise. */
export type AskVision = (
  question: Pick<VisionQuestion, 'images' | 'question'> & { label: string },
) => Promise<{ ok: boolean; answer?: string }>

/** The answer's text, empty when there is none: a model that is missing must not cost the photo. */
export async function said(ask: AskVision, picture: string, label: string, lines: string[]): Promise<string> {
  const question = lines.join('\n')
  const answer = await ask({ images: [picture], question, label }).catch(() => null)
  return answer?.ok ? String(answer.answer ?? '').trim() : ''
}

/** The record in an answer, from its first to its last brace. */
export function recordIn(answer: string): Record<string, unknown> | null {
  const json = /\{[\s\S]*\}/.exec(answer)?.[0]
  if (!json) return null
  return jsonOrNull<Record<string, unknown>>(json) ?? {}
}
