import type { ChatMessage } from '@/making/chat/messages'
import type { Situation } from '@/making/chat/reading'
import { getChatRun, inferChatRun, isMadeFilm, planRunContinue } from '@/making/chat/records'
import { loadChatMessages } from '@/making/chat/storage'
import { type CraftQuestion, craftQuestionBroker, type RunJob, runRegistry } from '@/making/runs'
import { questionInView } from './questions'

/** Who hears what is written in a chat: its run as it is now, with the question that is in view. */
export interface Listener {
  run: RunJob
  question?: CraftQuestion
}

export function listenerIn(chatId: string): Listener | null {
  const run = runRegistry.activeRunForChat(chatId)
  return run && { run, question: questionInView(craftQuestionBroker.questionsFor(run.id)) }
}

const AT_WORK = { auto: 'making', pro: 'cutting', standard: 'editing' } as const

export const asking = ({ question, options }: CraftQuestion): Situation => ({
  place: 'asked',
  question,
  choices: options.map(({ label }) => label),
})

/** What is there for somebody who writes while a run works, asks, or waits for a yes. */
export function besideRun({ run, question }: Listener): Situation {
  const { gate, kind, prompt } = run
  const { question: offer, costUsd = 0 } = gate?.estimate ?? {}
  if (gate) return { place: 'offer', about: offer ?? `${prompt}. Price: $${costUsd.toFixed(2)}` }
  if (question) return asking(question)
  return { place: AT_WORK[kind], ...(kind === 'auto' && { about: prompt }) }
}

const titleOf = (message: ChatMessage) =>
  (isMadeFilm(message) && 'label' in message && /„(.+)“/.exec(message.label ?? '')?.[1]) || []

/** The film or cut that was stopped or has failed, if there is one. */
export function unfinishedIn(chatId: string) {
  const plan = planRunContinue(getChatRun(chatId) ?? inferChatRun(loadChatMessages(chatId)))
  return plan.action === 'auto' || plan.action === 'pro' ? plan : null
}

/** Whether nothing was asked for since a film or cut was stopped. */
export function isLastUnfinished(chatId: string): boolean {
  const last = getChatRun(chatId)
  return unfinishedIn(chatId) !== null && (last?.mode !== 'standard' || last.autoRunId !== null)
}

/** What is there while nothing works. */
export function inChat(chatId: string, isEmpty: boolean): Situation {
  const messages = loadChatMessages(chatId)
  const isCut = messages.some(({ role }) => role === 'pro_video')
  const made = messages.some(isMadeFilm) ? 'film' : isCut ? 'cut' : 'clips'
  // What was made may have been taken back since.
  const beside = isEmpty ? undefined : made
  const unfinished = unfinishedIn(chatId)
  if (unfinished) return { place: 'stopped', about: unfinished.prompt, beside }
  return { place: beside ?? 'empty', films: isEmpty ? [] : messages.flatMap(titleOf) }
}
