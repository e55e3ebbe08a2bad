/*
 * Analyses a reference and its targets one at a time, either wholly or in two passes: a quick one
 * under the gateway's skim orders, then one under the plan made from the first records. Analyses
 * of before fill their places and are not run again. Without skim orders there is a single full
 * pass, and without a plan the second pass has no orders. A stop by the signal ends the whole run
 * instead.
 */
import { messageOf } from '@/common/basics'
import type { AnalysisEvent } from '../client'
import { analyseForUpload } from './analyse'
import { clipDurationOf } from './file'
import { withWholeFileFaces } from './orders'
import type { AnalysedSet, AnalysisOrder, SetProgress, UploadAnalysis, UploadFile } from './types'

type Given = UploadAnalysis | null | undefined

/** Analyses of before, by the place of their video. */
interface Preset {
  reference?: Given
  /**
   * Lined up with the targets by index; a hole means that nothing is known of that video yet.
   */
  targets?: readonly Given[]
}

interface SetOrders {
  reference?: AnalysisOrder | null
  targets?: readonly (AnalysisOrder | null)[]
}

interface SetOptions {
  signal?: AbortSignal
  onProgress?: (event: SetProgress) => void
  preset?: Preset | null
  orders?: SetOrders | null
}

/** Analyses a reference and what is cut after it, one after another; a file that is both is looked at once. */
async function analyseSetForUpload(
  reference: UploadFile,
  targets: readonly UploadFile[],
  { signal, onProgress, preset, orders, phase }: SetOptions & Pick<SetProgress, 'phase'> = {},
): Promise<AnalysedSet> {
  // Keyed by the object, not by its path: two objects that name the same file count as two videos.
  const done = new Map<UploadFile, UploadAnalysis>()
  const analyse = async (
    file: UploadFile,
    label: string,
    order: AnalysisOrder | null | undefined,
    about: Pick<SetProgress, 'clip' | 'index'>,
  ) => {
    // The reason of an order is told only along with a phase, so a single full pass reports just
    // the clip and its index.
    const told = { ...about, ...(phase && { phase, why: order?.why }) }
    const analysis = await analyseForUpload(file, {
      label,
      order,
      signal,
      onProgress: (event: AnalysisEvent) => onProgress?.({ ...event, ...told }),
    })
    done.set(file, analysis)
    return analysis
  }
  const analysed =
    preset?.reference ?? (await analyse(reference, 'reference', orders?.reference, { clip: 'reference' }))
  // A reference from the preset never went through analyse, so it is entered here for a target
  // that is the same object.
  done.set(reference, analysed)
  const found: UploadAnalysis[] = []
  for (const [index, file] of targets.entries()) {
    const label = targets.length > 1 ? `target ${index + 1}` : 'target'
    const order = orders?.targets?.[index]
    // The preset wins, then an analysis from this call, and only then is the file analysed. A file
    // listed twice is thus looked at under its first order alone.
    found.push(
      preset?.targets?.[index] ??
        done.get(file) ??
        (await analyse(file, label, order, { clip: 'target', index })),
    )
  }
  return { reference: analysed, targets: found, target: found[0] ?? null }
}

export interface PlanRequest {
  prompt: string
  full: boolean
  analysis_source: string
  reference: UploadAnalysis['record']
  targets: { record: UploadAnalysis['record']; filename: string }[]
}

/** Whoever says which parts of the videos matter. */
interface Orderer<Plan extends SetOrders> {
  /**
   * Durations are in seconds and in the order of the targets; the reference's is not among them.
   */
  skim(durations: number[], options: { signal?: AbortSignal }): Promise<SetOrders>
  plan(request: PlanRequest, options: { signal?: AbortSignal }): Promise<Plan>
}

interface SelectiveOptions<Plan extends SetOrders> extends Omit<SetOptions, 'orders'> {
  gateway: Orderer<Plan>
  engine?: string
  prompt?: string
  /** All of the videos matters to the user. */
  full?: boolean
  durationOf?: (file: UploadFile) => Promise<number>
  keptTargets?: readonly Given[] | null
}

/** Looks at everything quickly, asks what matters, and then looks there. */
export async function analyseSetSelective<Plan extends SetOrders>(
  reference: UploadFile,
  targets: readonly UploadFile[],
  options: SelectiveOptions<Plan>,
): Promise<AnalysedSet & { analysisPlan: Plan | null }> {
  const { gateway, engine = 'vdm2', prompt = '', full = false, signal, onProgress, preset } = options
  const { durationOf = clipDurationOf, keptTargets } = options
  const shared = { signal, onProgress }
  /** Null when the gateway has no answer; then everything is analysed. */
  const asked = async <Answer>(what: string, question: () => Promise<Answer>): Promise<Answer | null> => {
    try {
      return await question()
    } catch (error) {
      // A stop also arrives as a rejected question. Without this line it would pass for a missing
      // answer and start a full analysis.
      signal?.throwIfAborted()
      console.warn(`[vdm2ForUpload] no ${what} from the gateway — analysing everything:`, messageOf(error))
      return null
    }
  }
  const known: Preset = {
    reference: preset?.reference,
    targets: targets.map((_, index) => preset?.targets?.[index] ?? keptTargets?.[index]),
  }
  // With no targets, every() is true, so the reference alone decides. When all is known, the empty
  // orders skip the skim question and the first pass only hands the presets on.
  const isKnown = Boolean(known.reference) && known.targets!.every(Boolean)
  const skim: SetOrders | null = isKnown
    ? {}
    : await asked('skim orders', async () =>
        gateway.skim(await Promise.all(targets.map(durationOf)), { signal }),
      )
  // Only the preset counts here: a target that has nothing but a kept analysis is analysed again.
  if (!skim)
    return { ...(await analyseSetForUpload(reference, targets, { ...shared, preset })), analysisPlan: null }
  const first = await analyseSetForUpload(reference, targets, {
    ...shared,
    preset: known,
    orders: skim,
    phase: 'skim',
  })
  const analysisPlan = await asked('analysis plan', () =>
    gateway.plan(
      {
        prompt,
        full,
        analysis_source: engine,
        reference: first.reference.record,
        targets: first.targets.map(({ record }, index) => ({
          record,
          filename: targets[index]!.name || `target-${index + 1}`,
        })),
      },
      { signal },
    ),
  )
  // Faces are added to the targets' orders only; the reference keeps its order as planned.
  const orders = analysisPlan && {
    reference: analysisPlan.reference,
    targets: analysisPlan.targets?.map(withWholeFileFaces),
  }
  // With a plan, kept targets are looked at again under its orders. Without one they stand as they
  // are, and only what was not known before the skim is analysed once more.
  const set = await analyseSetForUpload(reference, targets, {
    ...shared,
    preset: analysisPlan ? preset : known,
    orders,
    phase: 'analyse',
  })
  return { ...set, analysisPlan }
}
