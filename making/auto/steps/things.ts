/*
 * Finds out what the story of a reference film is about and which objects appear in it. Research
 * comes first, since the series it finds helps to name the objects. Both parts are optional: a
 * failure is reported and the film goes on without that knowledge, while a stop by the user still
 * ends the step. Objects are remembered under the digest of the reference, so the same film
 * needn't be looked at twice.
 */
import { messageOf } from '@/common/basics'
import { buildWorldContext, type WorldContext } from '@/making/lookup'
import type { StepControl } from '@/making/runs'
import type { ReferenceItem } from '@/making/script'
import type { AutoDeps, AutoStep } from '../deps'
import type { AutoVideoManifest } from '../records'
import { identifyReferenceItems, recall, remember, whatItIsText } from '../reference'
import { askJsonWith, runTransport } from '../transport'

/** What the world knows of a film: who is who, and what it is about. */
async function researched(
  { referenceStyle }: AutoVideoManifest,
  deps: AutoDeps,
  ctl: StepControl,
): Promise<WorldContext | null> {
  const note = (message: string) => deps.tell({ phase: 'reference', message })
  deps.tell({ phase: 'script', status: 'running', done: 0, total: 1, stage: 'research' })
  try {
    return await buildWorldContext({
      story: referenceStyle!.story!,
      films: referenceStyle?.styleBible?.films,
      askJson: askJsonWith(runTransport(deps, ctl)),
      fetchBytes: deps.lookups?.fetchBytes,
      onNotice: note,
      signal: ctl.signal,
    })
  } catch (error) {
    // A stop also arrives here as an error. This throws it on, so that it isn't reported as
    // skipped research.
    ctl.throwIfStopped()
    note(`Recherche zur Vorlage übersprungen: ${messageOf(error)}`)
    return null
  }
}

/**
 * A thing with a user is shown as "Schwert (Anna)", one without by its name alone.
 */
const named = ({ name, usedBy }: ReferenceItem) => (usedBy ? `${name} (${usedBy})` : name)

async function thingsIn(
  { referenceStyle, brief }: AutoVideoManifest,
  context: WorldContext | null,
  deps: AutoDeps,
  ctl: StepControl,
): Promise<ReferenceItem[]> {
  const { story, digest } = referenceStyle!
  // The display knows a single task that is either open or done, and the finer state goes into the
  // progress. After 3 of 12 it reads 0 of 1 at 0.25; after 12 of 12 it reads 1 of 1.
  const tell = (done: number, total: number) =>
    deps.tell({
      phase: 'analyse',
      status: done < total ? 'running' : 'done',
      done: done < total ? 0 : 1,
      total: 1,
      engine: referenceStyle!.engine,
      summary: 'Die Dinge der Vorlage werden angesehen',
      progress: done / total,
    })
  try {
    // Asked before any model, as looking through the film is the slow part.
    const known = (await recall(digest)).items
    const items =
      known ??
      (await identifyReferenceItems({
        story,
        sourcePath: brief.reference?.sourcePath,
        extractFrameAt: deps.extractFrameAt,
        ask: deps.vision?.ask,
        askJson: askJsonWith(runTransport(deps, ctl)),
        fetchBytes: deps.lookups?.fetchBytes,
        context: [whatItIsText(story!.text), context?.series].filter(Boolean).join(' '),
        // A total of 0 is passed over, since the progress would divide by it.
        onProgress: (done, total) => total > 0 && tell(done, total),
        throwIfCancelled: ctl.throwIfStopped,
      }))
    // An empty result isn't remembered, so another run with the same film looks again.
    if (!known && items.length > 0) await remember(digest, { items })
    if (items.length > 0)
      deps.tell({ phase: 'reference', message: `Gegenstände der Vorlage: ${items.map(named).join('; ')}.` })
    return items
  } catch (error) {
    ctl.throwIfStopped()
    deps.tell({ phase: 'warning', message: `Gegenstände der Vorlage nicht erkannt: ${messageOf(error)}` })
    // The empty list is stored in the run as a result, and a repeated step takes it as settled.
    return []
  }
}

/** Learns what a reference film refers to, and which things it shows. */
export const things: AutoStep = {
  id: 'things',
  label: () => 'Dinge der Vorlage werden gelesen',
  async run(run, deps, ctl) {
    // With a storyboard the script is already written and this knowledge would come too late. The
    // check also guarantees the story that both helpers rely on.
    if (run.storyboard || !run.referenceStyle?.story) return {}
    // Null counts as not yet known, so research that failed is tried again when the step is
    // repeated.
    const worldContext =
      (run.worldContext as WorldContext | null | undefined) ?? (await researched(run, deps, ctl))
    ctl.throwIfStopped()
    // An empty list is kept here, because only null or undefined leads to a new search.
    const referenceItems = run.referenceItems ?? (await thingsIn(run, worldContext, deps, ctl))
    return { worldContext, referenceItems }
  },
}
