import { messageOf } from '@/common/basics'
import { type AgentPlan, applyPlan, recallPlan } from '@/ui/ai/agent'
import { runRegistry, type StartedRun } from '@/ui/ai/runs'
import { editorOf } from '@/ui/editor/project-access'
import type { StandardStart } from '../commands'
import type { ChatMessage, MessageOf, TurnSnapshot } from '../messages'
import { newMessageId } from '../pieces'
import { takeTurnSnapshot, turnChangesCard } from '../turns'
import type { Chat } from './chat'
import { projectOf } from './project'
import type { AIChatInputs } from './types'

const RUN_GOES_ON = 'In diesem Chat läuft bereits ein Lauf.'

/** Starts a request as a run; null when another one goes on. */
export function startStandardRun(
  chat: Chat,
  inputs: AIChatInputs,
  { instruction, conversation = null, prompt }: StandardStart,
  chatId = chat.state.get().chatId,
): StartedRun | null {
  const agent = inputs.agent ?? null
  const started = runRegistry.startRun({
    kind: 'standard',
    chatId,
    ...projectOf({ ...chat.state.get(), chatId }, inputs),
    prompt: prompt || instruction,
    turn: { instruction, conversation, prompt, agent },
  })
  if (!started) chat.patch({ error: RUN_GOES_ON })
  return started
}

/** The user's word on changes that were only proposed. */
export async function decidePlan(
  chat: Chat,
  inputs: AIChatInputs,
  messageId: string,
  decision: string,
): Promise<void> {
  const card = chat.state.get().messages.find(({ id }) => id === messageId)
  if (card?.role !== 'review_plan' || card.decision) return
  const change = (fields: Partial<MessageOf<'review_plan'>>) =>
    chat.changeMessages((messages) =>
      messages.map(
        (message): ChatMessage =>
          message.id === messageId && message.role === 'review_plan' ? { ...message, ...fields } : message,
      ),
    )
  if (decision === 'discard') return change({ decision: 'discarded' })

  const plan = recallPlan(messageId, card.plan as AgentPlan)
  const { projectPath } = projectOf(chat.state.get(), inputs)
  const agent = inputs.agent ?? editorOf(projectPath)
  let snapshot: TurnSnapshot | null = null
  if (projectPath)
    snapshot = await takeTurnSnapshot({ projectPath, agent }).catch((error) => {
      console.warn('[useAIChat] no snapshot before the plan:', messageOf(error))
      return null
    })
  // Two quick clicks are one decision.
  const now = chat.state.get().messages.find(({ id }) => id === messageId)
  if (now?.role !== 'review_plan' || now.decision) return
  const answer = agent
    ? applyPlan(plan, agent)
    : projectPath
      ? await (await import('../standard')).applyPlanOnDisk(plan, projectPath)
      : { ok: false as const, error: 'Dieser Chat hat kein Projekt.' }
  if (!answer.ok)
    return change({ decision: 'stale' in answer && answer.stale ? 'stale' : null, applyError: answer.error })
  change({ decision: 'applied', appliedCount: answer.applied, headless: !agent, applyError: null })
  if (!snapshot) return
  const lines = plan.steps.map(({ label }) => label)
  const after = await takeTurnSnapshot({ projectPath: projectPath!, agent }).catch(() => null)
  const request = chat.state
    .get()
    .messages.slice(
      0,
      chat.state.get().messages.findIndex(({ id }) => id === messageId),
    )
    .findLast((message) => message.role === 'user')
  chat.append(
    turnChangesCard({
      id: newMessageId(),
      lines,
      snapshot,
      after: after?.version ?? null,
      prompt: request?.text ?? '',
    }),
  )
}
