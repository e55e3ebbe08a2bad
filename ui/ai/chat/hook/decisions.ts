import { inWords } from '@/common/reasons'
import type { AutoVideoManifest } from '@/making/auto'
import type { BlockedDecision, ChatMessage, MessageOf, QuestionsDecision } from '@/making/chat/messages'
import { lastRequest } from '@/making/chat/notes'
import { newMessageId } from '@/making/chat/pieces'
import { runRegistry } from '@/making/runs'
import type { CommandEnvironment } from '../commands'
import type { SendOptions } from '../queue'
import type { Chat } from './chat'

export const NOBODY_WAITS = 'Dieser Lauf wartet nicht mehr auf eine Freigabe — mit „weiter“ fortsetzen.'
const IS_BUSY = 'In diesem Chat läuft gerade etwas anderes. Danach kann der Film weitergehen.'
const IS_MADE = 'Dieser Film ist inzwischen fertig.'

export type Send = (text: string, fromQueue?: boolean, options?: SendOptions) => Promise<void>
type Decision = NonNullable<MessageOf<'auto_blocked'>['decision']>

/** Notes what became of a card, once. */
const settle = (chat: Chat, messageId: string, decision: string, chatId = chat.state.get().chatId) =>
  chat.changeMessage(chatId, messageId, (card) =>
    'decision' in card && card.decision ? card : ({ ...card, decision } as ChatMessage),
  )

/** The user's word on costs that no run waits for any more. */
export function closeGate(chat: Chat, messageId: string, approved: boolean): void {
  if (approved) chat.patch({ error: NOBODY_WAITS })
  else settle(chat, messageId, 'declined')
}

const QUESTIONS_LOST = 'Dieser Pro-Lauf ist nicht mehr im Speicher — Videos erneut anhängen und neu starten.'

export function answerQuestions(
  chat: Chat,
  messageId: string,
  answer: { answers: QuestionsDecision['answers']; auto: boolean; text: string },
): void {
  if (runRegistry.answerQuestionsByMessage(messageId, answer)) return
  chat.patch({ error: QUESTIONS_LOST })
  settle(chat, messageId, 'lost')
}

/** What is wrong when the engine itself runs. */
export const BLOCKED_TITLES: Readonly<Record<string, string>> = {
  vram: 'Die Grafikkarte ist voll',
  incomplete: 'Zu viele Clips fehlen',
  ratio: 'Das Videomodell kennt dieses Format nicht',
}

interface WayOn {
  id: BlockedDecision
  label: string
}

/** What somebody can do about a film that its engine could not make, the best first. */
export function waysOn({ engineIsLocal, faultCode = '', alternative }: MessageOf<'auto_blocked'>): WayOn[] {
  const hasServer = engineIsLocal && faultCode !== 'ratio'
  return [
    ...(hasServer && !BLOCKED_TITLES[faultCode] ? [{ id: 'start' as const, label: 'Server starten' }] : []),
    ...(hasServer ? [{ id: 'restart' as const, label: 'Server neu starten' }] : []),
    ...(alternative
      ? [{ id: 'switch' as const, label: `Mit ${alternative.name ?? alternative.id} weitermachen` }]
      : []),
    { id: 'dismiss', label: 'Belassen' },
  ]
}

type BlockedCard = Pick<MessageOf<'auto_blocked'>, 'autoRunId' | 'prompt'>

/** The run whose engine failed. */
async function begunRun({ autoRunId, prompt = '' }: BlockedCard, env: CommandEnvironment) {
  const { projectPath, findUnfinishedManifest, loadManifest } = env
  if (!projectPath) return null
  const looking = autoRunId ? loadManifest?.(projectPath, autoRunId) : findUnfinishedManifest?.(projectPath)
  const found = (await looking) as AutoVideoManifest | null
  return found && (autoRunId || found.brief.prompt.startsWith(prompt)) ? found : null
}

/** What came along with the request that a card answers. */
const videosOf = (messages: readonly ChatMessage[], card: ChatMessage) =>
  lastRequest(messages.slice(0, messages.indexOf(card)))?.attachments ?? []

/** The user's word on a film that its engine could not make. */
export async function decideBlocked(
  chat: Chat,
  { sendPrompt, environment }: { sendPrompt: Send; environment: () => CommandEnvironment },
  messageId: string,
  action: BlockedDecision,
): Promise<void> {
  const { chatId, chatType, aiVideos, messages, startingLocalServer } = chat.state.get()
  const card = messages.find(({ id }) => id === messageId)
  if (card?.role !== 'auto_blocked' || card.decision || startingLocalServer) return
  chat.patch({ error: null }, chatId)
  const decide = (decision: Decision) => settle(chat, messageId, decision, chatId)
  if (action === 'dismiss') return decide('dismissed')
  const stop = new AbortController()
  const fail = (error: unknown) => {
    if (stop.signal.aborted) return
    decide('failed')
    const now = { id: newMessageId(), createdAt: Date.now() }
    chat.say(chatId, { ...now, role: 'pro_error', step: 'autovideo', message: inWords(error) })
  }
  if (runRegistry.hasActiveRun(chatId)) return chat.patch({ error: IS_BUSY }, chatId)
  // A server takes its time, and people look at another chat meanwhile.
  const here = environment()
  /** Behind what is made, where there is something. */
  const goOn = async (engineId?: string) => {
    const { prompt = '' } = card
    const begun = await begunRun(card, here)
    if (begun?.phase === 'done') return chat.patch({ error: IS_MADE }, chatId)
    // Once there is a script, what is made need not be made again.
    if (!begun?.storyboard || !here.runAuto) {
      const order = begun ? { ...begun.brief, ...(engineId && { engineId }) } : undefined
      const attachments = videosOf(messages, card)
      const place = { chatId, chatType, aiVideos }
      return sendPrompt(prompt, false, { mode: 'auto', shown: true, attachments, order, ...place })
    }
    const { changeEngine } = await import('@/making/auto')
    const resume = engineId ? await changeEngine(begun, engineId, here.projectPath) : begun
    return here.runAuto({ prompt, resume })
  }

  if (action === 'switch') {
    if (!card.alternative) return
    const { id: engineId } = card.alternative
    decide('switched')
    const { changeAutoBrief } = await import('@/making/auto')
    changeAutoBrief({ engineId })
    return goOn(engineId).catch(fail)
  }
  const comfy = globalThis.desktopApi?.comfy
  if (!comfy) return fail('Der lokale Server kann nur aus der Desktop-App gestartet werden.')
  stop.signal.addEventListener('abort', () => decide('dismissed'))
  chat.patch({ startingLocalServer: stop }, chatId)
  try {
    // Others may use the server by now.
    const begun = await begunRun(card, here)
    if (begun?.phase === 'done') return chat.patch({ error: IS_MADE }, chatId)
    const status = await comfy[action]()
    if (!status.running) return fail(status.error || 'Der lokale Server ist nicht hochgekommen.')
    const { refreshLocalAvailability } = await import('@/making/generation')
    await refreshLocalAvailability({ force: true })
    if (stop.signal.aborted) return
    // Only a request can wait for its turn.
    if (begun?.storyboard && runRegistry.hasActiveRun(chatId)) return chat.patch({ error: IS_BUSY }, chatId)
    decide(action === 'start' ? 'started' : 'restarted')
  } catch (error) {
    return fail(error)
  } finally {
    chat.patch({ startingLocalServer: null }, chatId)
  }
  await goOn().catch(fail)
}
