/*
 * Brings saved items back into a run in place of fresh work. Styles and analyses are read from the
 * library as text and wrapped as JSON blobs, a saved plan is replayed as events, and `loadPresets`
 * gathers what a request's marks point to. Reading or parsing errors are passed on to the caller.
 */
import { isRecord, recordIn } from '@/common/basics'
import { loadSavedAnalysisText, readSavedText } from './library'
import type { SavedMark, SavedSpec } from './types'

const json = (text: string) => new Blob([text], { type: 'application/json' })

/** In place of a fresh analysis. */
const savedAnalysisInput = (text: string) => ({
  analysisBlob: json(text),
  reportBlob: null,
  transport: 'gespeichert',
  cached: true,
  saved: true,
})

/**
 * The blob holds the stored text unchanged; `pack` is the same content parsed.
 */
export async function loadStyle({ id, name }: Pick<SavedMark, 'id' | 'name'>) {
  const text = await readSavedText(id)
  const pack: Record<string, unknown> = JSON.parse(text)
  return { blob: json(text), pack, name: name || 'Schnittstil' }
}
export type SavedStyle = Awaited<ReturnType<typeof loadStyle>>

/** What a run's director knows of a saved style before it looks at anything. */
export function directorSeed({ name, pack }: Pick<SavedStyle, 'name' | 'pack'>) {
  // A missing or unreadable duration becomes 0, and missing decisions do not stop the seed.
  const { reference_duration_s: duration, director_decisions: decisions } = pack
  return {
    name: name || 'Schnittstil',
    duration_s: Number(duration) || 0,
    decisions: recordIn(decisions),
  }
}

const OF_THE_STYLE = ['kind', 'kind_say', 'matters', 'subject', 'subject_words', 'target_focus']

/** What of a director's decisions belongs to the style and not to this one film. */
export function styleDecisions(state: { decisions?: unknown } | null): Record<string, unknown> | null {
  const decisions = isRecord(state?.decisions) ? state.decisions : {}
  // Only undefined and null are left out; false, 0 and an empty string are kept as decisions.
  const kept = OF_THE_STYLE.filter((key) => decisions[key] !== undefined && decisions[key] !== null)
  // Null instead of an empty object, so callers can test whether anything was kept.
  return kept.length > 0 ? Object.fromEntries(kept.map((key) => [key, decisions[key]])) : null
}

export interface SavedPlan {
  editing_plan?: Record<string, unknown>
  plan_ready?: Record<string, unknown>
  [more: string]: unknown
}

export const loadSavedPlan = async (id: string): Promise<SavedPlan> => JSON.parse(await readSavedText(id))

/** A saved plan as the gateway would send it. */
export async function* replayPlanEvents({ editing_plan: plan, plan_ready: ready }: SavedPlan) {
  // The plan comes first and is sent again inside `plan_ready`, which is sent even when no plan
  // was stored.
  if (plan) yield { event: 'editing_plan', data: plan }
  yield { event: 'plan_ready', data: { ...ready, ...(plan && { app_editing_plan: plan }) } }
}

const ANALYSES: readonly string[] = ['reference_analysis', 'target_analysis']

/** The analyses that need not be made again. */
export async function loadPresets({ reference, targets }: SavedSpec) {
  const found: {
    reference: ReturnType<typeof savedAnalysisInput> | null
    targets: (ReturnType<typeof savedAnalysisInput> | null)[]
    pictureBox?: unknown
  } = { reference: null, targets: [] }
  if (reference?.kind === 'editing_style') {
    const { pack } = await loadStyle(reference)
    // A pack without an analysis still gives an input, holding an empty object.
    found.reference = savedAnalysisInput(JSON.stringify(pack.reference_analysis ?? {}))
    if (pack.picture_box) found.pictureBox = pack.picture_box
  } else if (reference) found.reference = savedAnalysisInput(await loadSavedAnalysisText(reference))
  // Pushes one entry for each mark, null included, so that `targets[1]` here still belongs to the
  // second video. A `plan_target` mark gives null, since its kind is not among `ANALYSES`.
  for (const mark of targets)
    found.targets.push(
      mark && ANALYSES.includes(mark.kind) ? savedAnalysisInput(await loadSavedAnalysisText(mark)) : null,
    )
  return found
}
