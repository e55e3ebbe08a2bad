import { researchEntities } from '@/making/lookup'
import type { StepControl } from '@/making/runs'
import type { Research } from '@/making/script'
import type { AutoDeps } from '../deps'
import { factsOf } from '../facts'
import type { AutoVideoManifest } from '../records'

export type ResearchResults = NonNullable<AutoVideoManifest['research']>

/** Looks up what a script names, and keeps the photos for its pictures; a simple run draws none. */
export function researchFor(
  run: AutoVideoManifest,
  { lookups, tell, persist }: AutoDeps,
  { signal }: StepControl,
  results: ResearchResults,
): Research | null {
  if (!lookups || factsOf(run).isSimple) return null
  return async (entities) => {
    const found = await researchEntities(entities, {
      ...lookups,
      signal,
      language: run.brief.language,
      onNotice: (message) => tell({ phase: 'warning', message }),
    })
    for (const [id, { photo, ...lookup }] of Object.entries(found)) {
      const file = photo && (await persist(photo.reference.dataUrl, 'image').catch(() => null))
      results[id] = { ...lookup, photo: file?.path }
    }
    return found
  }
}
