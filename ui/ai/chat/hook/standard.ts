import { inWords } from '@/common/reasons'
import { type AgentPlan, applyPlan, recallPlan } from '@/making/agent'
import type { ChatMessage, MessageOf } from '@/making/chat/messages'
import { lastRequest } from '@/making/chat/notes'
import { newMessageId } from '@/making/chat/pieces'
import { takeTurnSnapshot, turnChangesCard } from '@/making/chat/turns'
import { runRegistry, type StartedRun } from '@/making/runs'
import { editorOf } from '@/making/world/projects'
import type { StandardStart } from '../commands'
import type { Chat } from './chat'
import { projectOf } from './project'
import type { AIChatInputs } from './types'
import { notice } from './userMessage'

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
  if (!started) chat.patch({ error: 'In diesem Chat läuft bereits ein Lauf.' }, chatId)
  return started
}

/** Cards whose changes are being made: another click on one is the same decision. */
const deciding = new Set<string>()

/** The user's word on changes that were only proposed. */
export async function decidePlan(chat: Chat, inputs: AIChatInputs, messageId: string, decision: string) {
  const card = chat.state.get().messages.find(({ id }) => id === messageId)
  if (card?.role !== 'review_plan' || card.decision || deciding.has(messageId)) return
  deciding.add(messageId)
  try {
    await decideCard(chat, inputs, card, decision)
  } finally {
    deciding.delete(messageId)
  }
}

async function decideCard(
  chat: Chat,
  inputs: AIChatInputs,
  card: MessageOf<'review_plan'>,
  decision: string,
): Promise<void> {
  const { chatId, messages } = chat.state.get()
  const change = (fields: Partial<MessageOf<'review_plan'>>) =>
    chat.changeMessage(chatId, card.id, (now) => ({ ...now, ...fields }) as ChatMessage)
  if (decision === 'discard') return change({ decision: 'discarded' })

  const plan = recallPlan(card.id, card.plan as AgentPlan)
  const { projectPath } = projectOf(chat.state.get(), inputs)
  if (!projectPath) return change({ applyError: 'Dieser Chat hat kein Projekt.' })
  const snapshot = await takeTurnSnapshot({ projectPath, agent: editorOf(projectPath) }).catch((error) => {
    const reason = inWords(error).replace(/\.$/, '')
    chat.say(chatId, notice(`Für diesen Schritt gibt es keinen Rückgängig-Stand (${reason}).`))
    return null
  })
  // An editor may have opened or closed meanwhile.
  const agent = editorOf(projectPath)
  const answer = agent
    ? await applyPlan(plan, agent)
    : await (await import('@/making/chat/standard')).applyPlanOnDisk(plan, projectPath)
  if (!answer.ok)
    return change({ decision: answer.stale ? 'stale' : null, applyError: inWords(answer.error) })
  change({ decision: 'applied', appliedCount: answer.applied, headless: !agent, applyError: null })
  // Whoever has had a place shown has nothing to take back.
  if (!snapshot || answer.lines.length === 0) return
  const after = await takeTurnSnapshot({ projectPath, agent }).catch(() => null)
  chat.say(
    chatId,
    turnChangesCard({
      id: newMessageId(),
      lines: answer.lines,
      snapshot,
      after: after?.version ?? null,
      prompt: lastRequest(messages.slice(0, messages.indexOf(card)))?.text ?? '',
    }),
  )
}
