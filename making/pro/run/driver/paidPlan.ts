import { keptRecordsFor } from '@/making/analysis'
import type { SavedPlan } from '@/making/chat/saved'
import { isThere, readCheckpoint, writeCheckpoint } from '../checkpoint'
import type { ProWaveInput } from '../wave'

/** Keeps the cut that a run without a director was given; what was spoken for it stays too. */
export async function keepPaidPlan(key: string | null, plan: SavedPlan | null, input: ProWaveInput) {
  const { sourceFiles, sourceUrls, uploadNames, narrationMedia, captionRequestFallback } = input
  const narration = (await readCheckpoint(key))?.narration
  return writeCheckpoint(key, {
    phase: 'planned',
    plan,
    material: { sourceFiles, sourceUrls, uploadNames, narrationMedia, captionRequestFallback },
    ...(narration && { narration }),
  })
}

/** The cut that an earlier run of the same request was given and did not bring into the project. */
export async function paidPlanBefore(
  key: string | null,
): Promise<(Partial<ProWaveInput> & { replay: SavedPlan }) | null> {
  const { plan, material } = (await readCheckpoint(key)) ?? {}
  if (!plan || !material) return null
  const { sourceFiles, narrationMedia } = material
  const paths = sourceFiles.map(({ path }) => path)
  if (narrationMedia?.wav) paths.push(narrationMedia.wav.path)
  if (!(await Promise.all(paths.map(isThere))).every(Boolean)) return null
  const [first] = sourceFiles
  const targets = first ? (await keptRecordsFor(first, sourceFiles)).targets : []
  const analyses = { reference: null, targets, target: targets[0] ?? null }
  return { ...material, analyses, replay: plan }
}
