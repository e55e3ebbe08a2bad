/*
 * Keeps the conversation with the assistant for each open project and passes its plans on to be
 * applied or rejected. An instruction goes through the agent loop, whose result becomes entries in
 * a store that the panel can read. The same store holds the status, which also serves as the lock
 * against a second run. A plan changes nothing in the project until it is applied, and its entry
 * then records the decision.
 */
import { messageOf } from '@/common/basics'
import {
  type ActionType,
  actionWith,
  describeChanges,
  historyActionLabel,
  type OpenProject,
} from '@/common/editing'
import type { EditorState } from '@/common/project'
import { createQwenTransport } from '@/ui/ai/model'
import { createStore } from '@/ui/shell/store'
import { type AgentLoopResult, runQwenAgentLoop } from '../loop'
import { type AgentPlan, applyPlan } from '../plan'
import { readAgentReviewMode } from '../planMemory'
import type { ChatMessage } from '../types'

export interface PlanEntry {
  kind: 'plan'
  plan: AgentPlan
  /** What it does, with the clips' titles as they were when it came. */
  lines: string[]
  /**
   * Missing as long as the user has not decided; the card shows its buttons only then.
   */
  decision?: 'applied' | 'rejected'
}

export type Entry = { kind: 'user' | 'answer' | 'error' | 'notice'; text: string } | PlanEntry

interface Talk {
  entries: readonly Entry[]
  /** What the assistant is doing; null while it waits for the user. */
  status: string | null
}

/** Changes without a line of their own are named as in the history. */
const planLines = (plan: AgentPlan, state: EditorState) =>
  describeChanges(plan.actions, state).map((line) =>
    line.replace(/^[A-Z][A-Z_]+(?= \(\d+×\)$|$)/, (type) =>
      historyActionLabel(actionWith(type as ActionType)),
    ),
  )

/**
 * Turns the loop's result into entries: a stop by signal is a mere notice, any other failure an
 * error. An answer that got stuck has its text replaced, yet a plan that came with it is still
 * offered.
 */
function outcomeOf(result: AgentLoopResult, state: EditorState): Entry[] {
  if (result.kind === 'error')
    return result.aborted
      ? [{ kind: 'notice', text: 'Abgebrochen' }]
      : [{ kind: 'error', text: `Das Sprachmodell hat nicht geantwortet: ${result.error}` }]
  const text = result.stuck
    ? 'Die Antwort des Sprachmodells war zu lang und brach ab. Bitte den Auftrag kürzer fassen.'
    : result.text
  const { plan } = result
  return [
    { kind: 'answer', text },
    ...(plan ? [{ kind: 'plan', plan, lines: planLines(plan, state) } as const] : []),
  ]
}

/** The conversation about one open project. */
function createSession(project: OpenProject) {
  const talk = createStore<Talk>({ entries: [], status: null })
  // Handed to the next run so that it knows what was said before. It is replaced only when the
  // loop returns, so a run that throws leaves the earlier conversation as it was.
  let conversation: readonly ChatMessage[] = []
  let stopping: AbortController | undefined

  const add = (...entries: Entry[]) => talk.set((now) => ({ ...now, entries: [...now.entries, ...entries] }))
  // Finds the entry by identity and puts a copy in its place. The caller must therefore pass the
  // very object from the store; one that was already replaced matches nothing, and the list stays
  // as it is.
  const decide = (entry: PlanEntry, decision: PlanEntry['decision']) =>
    talk.set((now) => ({
      ...now,
      entries: now.entries.map((other) => (other === entry ? { ...entry, decision } : other)),
    }))

  // Never rejects for a failing loop: the error becomes an entry instead. That lets send clear the
  // status afterwards without a finally.
  async function run(instruction: string, signal: AbortSignal): Promise<Entry[]> {
    try {
      const result = await runQwenAgentLoop({
        project,
        instruction,
        conversation,
        transport: createQwenTransport(),
        reviewMode: readAgentReviewMode(),
        toolsets: { graphics: Boolean(project.state().graphicDocument) },
        signal,
        onProgress: (event) => event.kind === 'status' && talk.set((now) => ({ ...now, status: event.text })),
      })
      conversation = result.conversation
      return outcomeOf(result, project.state())
    } catch (error) {
      return [{ kind: 'error', text: messageOf(error) }]
    }
  }

  return {
    talk,
    async send(instruction: string) {
      // The status is set before the first await, so a second instruction sent during a run is
      // dropped here.
      if (talk.get().status !== null) return
      stopping = new AbortController()
      talk.set((now) => ({ ...now, status: 'Qwen plant…' }))
      add({ kind: 'user', text: instruction })
      // Either signal ends the run: the user's stop, or the project's own.
      const outcome = await run(instruction, AbortSignal.any([stopping.signal, project.signal]))
      talk.set((now) => ({ ...now, status: null }))
      add(...outcome)
    },
    stop: () => stopping?.abort(),
    apply(entry: PlanEntry) {
      // A plan that can't be applied is marked as rejected, so its card loses the buttons, and the
      // reason follows as an entry of its own.
      const answer = applyPlan(entry.plan, project)
      if (answer.ok) return decide(entry, 'applied')
      decide(entry, 'rejected')
      add({ kind: 'error', text: answer.error })
    },
    reject: (entry: PlanEntry) => decide(entry, 'rejected'),
  }
}

export type Session = ReturnType<typeof createSession>

/**
 * Keyed weakly by the project object: although a session refers to its project, the entry can go
 * once nothing else holds that project.
 */
const sessions = new WeakMap<OpenProject, Session>()

/** Stays while the project is open, whichever panel is shown. */
export function sessionOf(project: OpenProject): Session {
  const session = sessions.get(project) ?? createSession(project)
  sessions.set(project, session)
  return session
}
