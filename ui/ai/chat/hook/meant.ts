import {
  CONTINUE_PATTERN,
  canMeanMusic,
  isAside,
  isForLater,
  isInstead,
  meaning,
  ordersFilm,
  triesAgain,
} from '@/making/chat/meaning'
import { NO_INTERRUPTED_RUN_TEXT } from '@/making/chat/modes'
import { getChatRun, planRunContinue } from '@/making/chat/records'
import { type CraftQuestion, craftQuestionBroker, runRegistry } from '@/making/runs'
import { globalToast } from '@/ui/shell/toast'
import { type CommandEnvironment, runSlashCommand } from '../commands'
import type { Chat } from './chat'
import { questionInView } from './questions'
import { userMessage } from './userMessage'

/** Voices say in brackets where they come from. */
const nameOf = (label: string) =>
  label
    .replace(/\s*\(.*\)$/, '')
    .trim()
    .toLowerCase()

const optionOf = ({ options }: CraftQuestion, text: string) =>
  options.find(({ label }) => [nameOf(label), label.trim().toLowerCase()].includes(text.toLowerCase()))

/** What people write while a run asks them something can be their answer to what they see. */
export function answersQuestion({ state, say }: Chat, text: string): boolean {
  const { chatId } = state.get()
  const open = craftQuestionBroker.questionsFor(runRegistry.activeRunForChat(chatId)?.id)
  const shown = questionInView(open)
  if (!shown || !text) return false
  const chosen = [shown, ...open].find((question) => optionOf(question, text))
  const isWish =
    isForLater(text) ||
    isAside(text) ||
    CONTINUE_PATTERN.test(text) ||
    (shown.kind === 'music' && !canMeanMusic(text))
  if (!chosen && (!shown.freeText || isWish)) return false
  say(chatId, userMessage(text))
  return chosen
    ? craftQuestionBroker.answer(chosen.id, { optionId: optionOf(chosen, text)!.id })
    : craftQuestionBroker.answer(shown.id, { text })
}

const isWork = meaning(['film', 'clip', 'cut', 'scenes', 'change'])

/**
 * "Versuch es noch mal" after a film or cut that was stopped or has failed, and nothing else was asked for since: what
 * is made of it, and paid for, stays.
 */
export function meansFailed(chatId: string, text: string): boolean {
  const record = getChatRun(chatId)
  const plan = planRunContinue(record)
  if (!triesAgain(text) || !record || record.isDeclined) return false
  if (plan.action === 'auto' && record.autoRunId) return plan.runId === record.autoRunId
  const isLong = plan.action === 'auto' || plan.action === 'pro'
  return isLong && (record.mode === plan.action || !isWork.test(record.prompt))
}

/** "Weiter" can mean a long run that was interrupted; false when there is none. */
export async function continuesRun(
  chatId: string,
  environment: CommandEnvironment,
  text: string,
): Promise<boolean> {
  const plan = planRunContinue(environment.getLastRun(chatId) ?? environment.inferRun())
  const { projectPath, findUnfinishedManifest } = environment
  const isLong =
    plan.action === 'auto' ||
    plan.action === 'pro' ||
    Boolean(projectPath && (await findUnfinishedManifest?.(projectPath).catch(() => null)))
  if (isLong) await runSlashCommand({ name: 'continue', raw: text, typed: 'continue', args: '' }, environment)
  else globalToast.info(NO_INTERRUPTED_RUN_TEXT, 5000)
  return isLong
}

/** "Lieber nur 10 Sekunden" while nothing but a stopped cut is there: what that one is asked for by now, else null. */
export async function changedCut(
  { prompt }: { prompt: string },
  { isEmpty }: CommandEnvironment,
  text: string,
): Promise<string | null> {
  if (isAside(text) || ordersFilm(text, { hasFilm: false, unmade: prompt })) return null
  const isWish = isInstead(text) || (await import('@/making/auto')).namedLength(text) !== null
  return isWish && (await isEmpty?.()) ? `${prompt}\nÄnderung: ${text}` : null
}
