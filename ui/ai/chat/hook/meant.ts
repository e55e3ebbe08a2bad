import { NO_INTERRUPTED_RUN_TEXT } from '@/making/chat/modes'
import { getChatRun, inferChatRun, planRunContinue } from '@/making/chat/records'
import { craftQuestionBroker, runRegistry } from '@/making/runs'
import { globalToast } from '@/ui/shell/toast'
import { runSlashCommand } from '../commands'
import type { Chat } from './chat'
import { commandEnvironment } from './environment'
import type { AIChatInputs } from './types'
import { userMessage } from './userMessage'

/** What people write while the assistant asks them something is their answer; false when it asks nothing. */
export function answersQuestion({ state, say }: Chat, text: string): boolean {
  const { chatId } = state.get()
  const question = craftQuestionBroker
    .questionsFor(runRegistry.activeRunForChat(chatId)?.id)
    .find(({ freeText }) => freeText)
  if (!question || !text) return false
  const same = (label: string) => label.trim().toLowerCase() === text.toLowerCase()
  const option = question.options.find(({ label }) => same(label))
  say(chatId, userMessage(text))
  return craftQuestionBroker.answer(question.id, option ? { optionId: option.id } : { text })
}

/** "Weiter" can mean a long run that was interrupted; false when there is none. */
export async function continuesRun(chat: Chat, inputs: AIChatInputs, text: string): Promise<boolean> {
  const { chatId, messages } = chat.state.get()
  const environment = commandEnvironment(chat, inputs)
  const plan = planRunContinue(getChatRun(chatId) ?? inferChatRun(messages))
  const { projectPath, findUnfinishedManifest } = environment
  const isLong =
    plan.action === 'auto' ||
    plan.action === 'pro' ||
    Boolean(projectPath && (await findUnfinishedManifest?.(projectPath).catch(() => null)))
  if (isLong) await runSlashCommand({ name: 'continue', raw: text, typed: 'continue', args: '' }, environment)
  else globalToast.info(NO_INTERRUPTED_RUN_TEXT, 5000)
  return isLong
}
