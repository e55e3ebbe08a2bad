import { messageOf } from '@/common/basics'
import {
  applySteps,
  compositionOf,
  createShadow,
  type DryRunResult,
  type DryRunStep,
  dryRun,
  type EditorAction,
  isInFilm,
  isSameWork,
  type OpenProject,
  timelineFingerprint,
} from '@/common/editing'
import type { Size } from '@/common/geometry'
import { valuesEqual } from '@/common/graphics'
import type { PlanLowering } from '@/common/plan'
import { canvasOf, type EditorState } from '@/common/project'
import { changeLabels, describeChanges } from './changeLines'
import type { TimelineCheck } from './check'
import { cutSince, type PlannedCall, timesNow } from './plannedCalls'
import { executeToolCall } from './tools/execute'
import { viewActions } from './view'

/** What became of a written editing plan when it was turned into changes. */
type Lowering = Partial<PlanLowering> & Record<string, unknown>

interface PlanStep {
  type: string
  label: string
  status: DryRunResult['status'] | null
  findings: NonNullable<DryRunResult['findings']>
}

/** Changes that wait for the user's word. */
export interface AgentPlan {
  /** Of the timeline that the changes were made for; on another one they may mean something else. */
  baseFingerprint: string
  compositionId?: string
  isInFilm?: boolean
  /** The frame in whose pixels places are told. Older chats don't know it. */
  frame?: Size
  /** What is done when the user agrees; `actions` is what it came to when it was planned. */
  calls?: readonly PlannedCall[]
  actions: readonly EditorAction[]
  checked: boolean
  checkError: string | null
  report: unknown
  steps: PlanStep[]
  lowering: (Lowering & { dropped: string[] }) | null
}

interface PlanSource {
  baseState: EditorState
  actions: readonly EditorAction[]
  calls?: readonly PlannedCall[]
  check?: (state: EditorState, steps: DryRunStep[]) => ReturnType<TimelineCheck>
  lowering?: Lowering | null
  checkFilter?: ((action: EditorAction) => boolean) | null
}

export async function buildPlan(source: PlanSource): Promise<AgentPlan | null> {
  const { baseState, actions, calls = [], check, lowering = null, checkFilter } = source
  const dropped = [
    ...(lowering?.unrecognizedLines ?? []),
    ...(lowering?.recognizedUnapplied ?? []),
    ...(lowering?.featureFlagDisabled ?? []),
  ]
  if (actions.length === 0 && dropped.length === 0) return null
  const idOf = (index: number) => `plan#${index}`
  const steps = actions.flatMap((action, index) =>
    checkFilter && !checkFilter(action)
      ? []
      : [{ ...action, id: idOf(index), payload: action.payload ?? {} }],
  )
  const answer = await check?.(baseState, steps)
  const judged = answer && 'results' in answer ? answer : null
  const labels = changeLabels(actions, baseState)
  const results = new Map(judged?.results.map((result) => [result.id, result]))
  return {
    baseFingerprint: timelineFingerprint(baseState),
    compositionId: baseState.activeCompositionId,
    isInFilm: isInFilm(baseState, baseState.activeCompositionId),
    frame: canvasOf(baseState),
    calls,
    actions,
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

/** Whether a call tells a place in pixels, which is another one in a frame of another size. */
const isPlaced = ({ input }: PlannedCall) => /"(?:pos[XY]|[xywh])"/.test(JSON.stringify(input))

/** Makes the calls of a plan anew, on a copy of the film as it is now; tells what they made and what no longer fits. */
async function redo(plan: AgentPlan, film: OpenProject) {
  const copy = createShadow(film)
  const start = copy.state()
  const isSameCut = timelineFingerprint(start) === plan.baseFingerprint
  const misfits: string[] = []
  const made: EditorAction[] = []
  let isResized = plan.frame !== undefined && !valuesEqual(plan.frame, canvasOf(start))
  const check: TimelineCheck = async (state, steps) => dryRun(state, steps)
  for (const call of plan.calls ?? []) {
    const { ids, view, label } = call
    const timeNow = isSameCut ? undefined : timesNow(call, copy.state())
    if (view) {
      const playheadPosition = timeNow?.('put', view.playheadPosition) ?? view.playheadPosition
      copy.apply(viewActions(copy.state(), { ...view, playheadPosition }))
    }
    const [before, known] = [copy.state(), copy.actions.length]
    const done =
      timeNow === null
        ? null
        : await executeToolCall({ id: 'plan', ...call }, { project: copy, check, ids, timeNow })
    isResized &&= call.name !== 'set_canvas'
    const own = copy.actions.slice(known)
    made.push(...own)
    const since = isSameCut ? [] : cutSince(call, own, before)
    const isUnfit = !done?.result.ok || (isResized && isPlaced(call))
    misfits.push(...(isUnfit && since.length === 0 ? [label] : since))
  }
  return { copy, misfits, made }
}

const MOST_TRIES = 5

const refused = (error: string, stale = false) => ({ ok: false, stale, error }) as const
const late = (error: string) => refused(error, true)

/** Makes all changes of a plan as one step, in the composition that it was made for, or none; tells what it did. */
export async function applyPlan(plan: AgentPlan, project: OpenProject) {
  if (!plan.calls?.length) return refused('Der Plan enthält keine Änderungen.')
  const film = compositionOf(project, plan.compositionId)
  try {
    for (let tries = 0; tries < MOST_TRIES; tries++) {
      const [seen, before] = [project.state(), film.state()]
      if (plan.isInFilm && plan.compositionId && !isInFilm(seen, plan.compositionId))
        return late(
          'Der Film zeigt die Komposition nicht mehr, für die der Plan ist. Es wurde nichts geändert — bitte den Auftrag erneut senden.',
        )
      const { copy, misfits, made } = await redo(plan, film)
      if (misfits.length > 0)
        return late(
          `Der Film hat sich geändert, seit der Plan erstellt wurde. Nicht mehr möglich wie geplant: ${[...new Set(misfits)].join('; ')}. Es wurde nichts geändert — bitte den Auftrag erneut senden.`,
        )
      if (made.length === 0) return late('Der Film ist schon so wie geplant: Es gab nichts zu ändern.')
      if (!isSameWork(seen, project.state())) continue
      // Who looks elsewhere by now goes on looking there.
      const back = viewActions(copy.state(), film.state())
      applySteps(film, [...copy.steps, back], { by: 'assistant', label: 'KI-Bearbeitung' })
      const lines = describeChanges(made, before)
      return { ok: true, applied: Math.max(1, plan.steps.length), lines } as const
    }
    return refused('Das Projekt wird gerade bearbeitet. Bitte versuch es gleich noch einmal.')
  } catch (error) {
    return refused(messageOf(error))
  }
}
