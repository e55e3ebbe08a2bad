import { jsonOrNull, mayFail } from '@/common/basics'
import { analysisPart } from './refs'
import type { RunStore, StyleRef } from './types'

const library = () => globalThis.desktopApi?.library
type Fetch = Pick<RunStore, 'fetchPart'>

async function keepPart(requestId: string, part: string, { fetchPart }: Fetch): Promise<void> {
  await mayFail(`[savedLibrary] ${part === 'style' ? 'style pack' : part} not kept:`, async () => {
    const text = JSON.stringify(await fetchPart(requestId, part))
    const answer = await library()?.pendingSave(requestId, text, part)
    if (answer && !answer.success) throw new Error(answer.error)
  })
}

/**
 * Keeps what a run's cards offer to save, which the gateway forgets after some hours: call it when the plan is ready.
 */
export async function keepRunParts(
  requestId: string,
  { targets, hasReference }: { targets: number; hasReference: boolean },
  store: Fetch,
): Promise<void> {
  const analyses = Array.from({ length: targets }, (_, index) => analysisPart('target_analyzed', index + 1))
  const parts = ['plan', ...(hasReference ? ['reference'] : []), ...analyses]
  await Promise.all(parts.map((part) => keepPart(requestId, part, store)))
}

/** Likewise for the style that a run has followed; answers what its video offers to save. */
export async function keepStylePack(
  runId: string | null | undefined,
  style: Partial<Pick<StyleRef, 'name' | 'prompt' | 'decisions'>>,
  store: Fetch,
): Promise<StyleRef | null> {
  if (!runId) return null
  await keepPart(runId, 'style', store)
  const { name = null, prompt = '', decisions = null } = style
  return { kind: 'editing_style', requestId: runId, part: 'style', name, prompt, decisions }
}

/** What was kept of a run, else what the gateway still has. */
export async function readRunPart(requestId: string, part: string, { fetchPart }: Fetch): Promise<unknown> {
  const kept = await library()
    ?.pendingRead(requestId, part)
    .catch(() => null)
  return jsonOrNull(kept?.success ? kept.text : null) ?? fetchPart(requestId, part)
}
