import { isRecord, messageOf } from '@/common/basics'
import {
  type DryRunResult,
  type DryRunStep,
  dryRun,
  type EditorAction,
  type OpenProject,
  timelineFingerprint,
} from '@/common/editing'
import type { EditorState } from '@/common/project'
import { changeLabels } from './changeLines'
import type { TimelineCheck } from './check'
import { clipsCutBy, placesIn } from './places'

/** What became of a written editing plan when it was turned into changes. */
interface PlanLowering {
  unrecognizedLines?: string[]
  recognizedUnapplied?: string[]
  featureFlagDisabled?: string[]
  deliveryFile?: unknown
  [request: string]: unknown
}

interface PlanStep {
  type: string
  label: string
  status: DryRunResult['status'] | null
  findings: NonNullable<DryRunResult['findings']>
}

/** Changes that wait for the user's word. */
export interface AgentPlan {
  /** Of the timeline that the changes were made for; on another one they are tried out first. */
  baseFingerprint: string
  actions: readonly EditorAction[]
  /** Where the clips lay that it cuts, by their ids. */
  places?: Readonly<Record<string, string>>
  checked: boolean
  checkError: string | null
  report: unknown
  steps: PlanStep[]
  lowering: (PlanLowering & { dropped: string[] }) | null
}

/** Lines of a written plan that became no change. */
const droppedLines = (lowering: PlanLowering | null | undefined): string[] => [
  ...(lowering?.unrecognizedLines ?? []),
  ...(lowering?.recognizedUnapplied ?? []),
  ...(lowering?.featureFlagDisabled ?? []),
]

interface PlanSource {
  baseState: EditorState
  actions: readonly EditorAction[]
  check?: (state: EditorState, steps: DryRunStep[]) => ReturnType<TimelineCheck>
  lowering?: PlanLowering | null
  /** Which changes the check can judge. */
  checkFilter?: ((action: EditorAction) => boolean) | null
}

export async function buildPlan({
  baseState,
  actions,
  check,
  lowering = null,
  checkFilter,
}: PlanSource): Promise<AgentPlan | null> {
  const dropped = droppedLines(lowering)
  if (actions.length === 0 && dropped.length === 0) return null
  const idOf = (index: number) => `plan#${index}`
  const steps = actions.flatMap((action, index) =>
    checkFilter && !checkFilter(action)
      ? []
      : [{ id: idOf(index), type: action.type, payload: action.payload ?? {} }],
  )
  const answer = await check?.(baseState, steps)
  const judged = answer && 'results' in answer ? answer : null
  const labels = changeLabels(actions, baseState)
  const results = new Map(judged?.results.map((result) => [result.id, result]))
  const places = placesIn(baseState)
  return {
    baseFingerprint: timelineFingerprint(baseState),
    actions,
    places: Object.fromEntries(clipsCutBy(actions, baseState).map((id) => [id, places.get(id)!])),
    checked: judged !== null,
    checkError: answer && 'unchecked' in answer ? answer.error : null,
    report: judged?.report ?? null,
    steps: actions
      .map((action, index) => ({
        type: action.type,
        label: labels[index]!,
        status: results.get(idOf(index))?.status ?? null,
        findings: results.get(idOf(index))?.findings ?? [],
      }))
      .filter(({ label, findings }) => label || findings.length > 0),
    lowering: lowering && { ...lowering, dropped },
  }
}

type Applied = { ok: true; applied: number } | { ok: false; error: string; stale?: true }

/** Whether each change still does something, and takes back no cut made by hand since. */
function stillFits(plan: AgentPlan, state: EditorState): boolean {
  const known = new Set(state.tracks.flatMap(({ id, clips }) => [id, ...clips.map((clip) => clip.id)]))
  const isThere = ({ payload }: EditorAction) =>
    isRecord(payload) &&
    [payload.clip, payload.track].some((made) => isRecord(made) && known.has(`${made.id}`))
  // What it adds stands there already: it was applied before.
  if (plan.actions.some(isThere)) return false
  const places = placesIn(state)
  if (Object.entries(plan.places ?? {}).some(([id, place]) => places.get(id) !== place)) return false
  const steps = plan.actions.map(({ type, payload }, index) => ({ id: `plan#${index}`, type, payload }))
  return dryRun(state, steps).results.every(({ status }) => status !== 'rejected' && status !== 'no_effect')
}

/** Makes all changes of a plan as one step, unless it no longer fits the timeline. */
export function applyPlan(plan: AgentPlan, project: Pick<OpenProject, 'state' | 'apply'>): Applied {
  if (!plan.actions?.length) return { ok: false, error: 'Der Plan enthält keine Änderungen.' }
  const state = project.state()
  if (timelineFingerprint(state) !== plan.baseFingerprint && !stillFits(plan, state))
    return {
      ok: false,
      stale: true,
      error:
        'Die Timeline hat sich geändert, seit der Plan erstellt wurde, und er passt nicht mehr dazu. Es wurde nichts geändert — bitte den Auftrag erneut senden.',
    }
  try {
    project.apply(plan.actions, { by: 'assistant', label: 'KI-Bearbeitung' })
    return { ok: true, applied: plan.actions.length }
  } catch (error) {
    return { ok: false, error: messageOf(error) }
  }
}
