import { sleep } from '@/common/basics'
import { inWords } from '@/common/reasons'
import { AGENT_REVIEW_KEY } from '@/making/agent'
import type { ChatMessage, MessageOf, ReviewAnswer } from '@/making/chat/messages'
import { REMOTE_JOB_STORED_KEYS } from '@/making/chat/remote'
import { loadChatList, projectIdFromChatId } from '@/making/chat/storage'
import { setJobEngines } from '@/making/generation'
import { runRegistry } from '@/making/runs'
import { loadProjectState } from '@/making/world/projects'
import type { AIChat } from '../../hook'
import { type DeskJob, hearCommands, type JobCommand, tellDesk, toJobMessage } from './desk'
import { videosOf } from './videos'

const JOB_CHAT_KEY_PREFIX = 'zq_job_chat_'
/** One piece of work may begin a moment after another has ended. */
const JOB_SETTLE_MS = 4000
const LOOKS_EVERY_MS = 500
/** As long as whoever has stopped a request waits for it. */
const MOST_LOOKS_AT_END = 5

/** The chat in which earlier requests for this key ran, while its project is there. */
export function chatOfJob({ chatKey }: DeskJob): string | null {
  const chatId = localStorage.getItem(JOB_CHAT_KEY_PREFIX + chatKey)
  return loadChatList().some(({ id, projectPath }) => id === chatId && projectPath) ? chatId : null
}

function takeSettings({ settings }: DeskJob, chat: AIChat) {
  for (const key of REMOTE_JOB_STORED_KEYS) {
    const value = settings.stored[key]
    if (value === null || value === undefined) localStorage.removeItem(key)
    else localStorage.setItem(key, value)
  }
  // Who asked for a film waits for one: only who wants to see each plan first is asked.
  if (!settings.stored[AGENT_REVIEW_KEY]) localStorage.setItem(AGENT_REVIEW_KEY, 'false')
  if (settings.chat.chatType) chat.setChatType(settings.chat.chatType)
  chat.setAiVideos(settings.chat.aiVideos)
}

function obey(chat: AIChat, command: JobCommand) {
  if (command.type === 'answers')
    chat.proQuestionsAnswer(command.msgId, { answers: command.answers, ...command.opts })
  else if (command.type === 'call') {
    const [messageId, word] = command.args
    if (command.name === 'autoDecision') chat.autoDecision(String(messageId), word === true)
    if (command.name === 'reviewAnswer') chat.reviewAnswer(String(messageId), word as ReviewAnswer)
  }
}

const isAtWork = (chat: AIChat) =>
  chat.busy !== null ||
  chat.renderingMsgId !== null ||
  runRegistry.getSnapshot().jobs.some(({ finishedAt }) => finishedAt === null)

/** Ends all that works for a request, also what was only just beginning when it was stopped. */
async function endWork(chatOf: () => AIChat) {
  for (let looks = 0; looks < MOST_LOOKS_AT_END; looks++) {
    for (const run of runRegistry.getSnapshot().jobs) if (run.finishedAt === null) runRegistry.cancel(run.id)
    chatOf().stopStreaming()
    await sleep(LOOKS_EVERY_MS)
    if (!isAtWork(chatOf())) return
  }
}

/** Tells the device what is new in the chat, until nothing is done there any more. */
async function follow(jobId: string, chatOf: () => AIChat, signal: AbortSignal) {
  const told = new Map<string, string>()
  let quietSince = performance.now()
  while (!signal.aborted && performance.now() - quietSince < JOB_SETTLE_MS) {
    await sleep(LOOKS_EVERY_MS)
    const chat = chatOf()
    const news = chat.messages.flatMap((message) => {
      const sent = toJobMessage(message)
      const text = JSON.stringify(sent)
      if (told.get(sent.id) === text) return []
      told.set(sent.id, text)
      return [sent]
    })
    if (news.length > 0) await tellDesk(jobId, { type: 'messages', messages: news })
    if (news.length > 0 || isAtWork(chat)) quietSince = performance.now()
  }
}

const filmIn = (messages: readonly ChatMessage[]) =>
  messages.findLast((message) => message.role === 'pro_video' && message.outputPath) as
    | MessageOf<'pro_video'>
    | undefined

/** Whether there is something to see that the chat's last film doesn't show. */
async function needsFilm(projectPath: string, film: ReturnType<typeof filmIn>): Promise<boolean> {
  const { state, savedAt } = await loadProjectState(projectPath)
  // What is said of a film may be that it is only a part.
  const isShown = film?.createdAt !== undefined && !film.engineNotice && film.createdAt > Date.parse(savedAt)
  return !isShown && state.tracks.some(({ clips }) => clips.length > 0)
}

/** Carries a device's request out as if it had been typed here. */
export async function carryOut(job: DeskJob, chatOf: () => AIChat): Promise<void> {
  const { id, prompt, chatKey } = job
  const over = new AbortController()
  const stop = new AbortController()
  void hearCommands(
    id,
    (command) => {
      if (command.type !== 'cancel') return obey(chatOf(), command)
      stop.abort()
    },
    over.signal,
  )
  const cancelled = async () => {
    await endWork(chatOf)
    await tellDesk(id, { type: 'cancelled' })
  }
  try {
    if (!chatOfJob(job)) chatOf().newChat()
    takeSettings(job, chatOf())
    setJobEngines(job.engines ?? [])
    const attachments = await videosOf(job, stop.signal)
    const before = new Set(chatOf().messages.map((message) => message.id))
    // The chat here has the language model, and knows what is there: what becomes of a request is found out in it.
    void chatOf().sendPrompt(prompt, false, { attachments })
    await follow(id, chatOf, stop.signal)
    if (stop.signal.aborted) return await cancelled()

    const { chatId, error } = chatOf()
    const project = loadChatList().find((entry) => entry.id === chatId)?.projectPath
    if (!project || !projectIdFromChatId(chatId))
      throw new Error(error || 'Aus der Anfrage wurde kein Projekt.')
    localStorage.setItem(JOB_CHAT_KEY_PREFIX + chatKey, chatId)
    const added = chatOf().messages.filter((message) => !before.has(message.id))
    const isPlanOpen = added.some((message) => message.role === 'review_plan' && !message.decision)
    if (!isPlanOpen && !filmIn(added) && (await needsFilm(project, filmIn(chatOf().messages)))) {
      await tellDesk(id, { type: 'status', text: 'Der PC rendert das Video…' })
      // Whoever holds the device can't see that a part is marked here.
      void chatOf().renderPreview('', true)
      await follow(id, chatOf, stop.signal)
    }
    if (stop.signal.aborted) return await cancelled()
    // Stored ones lack the steps of plans, which the device still has to carry out.
    const chatMessages = chatOf()
      .messages.filter(({ ephemeral }) => !ephemeral)
      .map(toJobMessage)
    const video = filmIn(chatMessages)?.outputPath ?? null
    await tellDesk(id, { type: 'done', result: { project, video, chatMessages } })
  } catch (error) {
    if (stop.signal.aborted) return await cancelled()
    await tellDesk(id, { type: 'error', message: inWords(error) })
  } finally {
    setJobEngines([])
    over.abort()
  }
}
