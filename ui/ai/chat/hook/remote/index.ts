import { inWords } from '@/common/reasons'
import type { StoredAttachment } from '@/making/chat/messages'
import type { ChatModeId } from '@/making/chat/modes'
import {
  callRemoteJob,
  cancelRemoteJob,
  LeftOnPc,
  type RemoteJob,
  remoteJobSettings,
  remoteSourceOf,
  runRemoteJob,
  sendRemoteAnswers,
  sendsJobsToPc,
} from '@/making/chat/remote'
import { globalToast } from '@/ui/shell/toast'
import type { Chat } from '../chat'
import { projectOf } from '../project'
import type { AIChatInputs } from '../types'
import { userMessage } from '../userMessage'
import { arrive, chatKeyOf } from './arrive'
import { keepJob, keptJobs, pcJobOf, pcJobs, setPcJob } from './jobs'
import { messagesFromPc } from './messages'

interface Request {
  text: string
  mode: ChatModeId
  attachments: readonly StoredAttachment[]
  /** Takes the videos from beside the field. */
  clearSlots(): void
}

interface Followed {
  chatId: string
  /** The message of the request, whose place the PC's own takes. */
  requestId: string
  job: RemoteJob | string
  onTaken?(): void
  onFailed?(): void
}

const GIVEN_UP = 'Ich warte nicht mehr auf den PC. Dass er den Lauf gestoppt hat, hat er nicht bestätigt.'

const gone = (missing: readonly unknown[]) =>
  `Im Projekt fehlen ${missing.length} Datei(en), die von diesem Gerät kamen und hier nicht mehr liegen: ${missing.slice(0, 3).join(', ')}`

/** A chat of a device: the PC carries its requests out and sends back what came of them. */
export function createRemoteChat(chat: Chat, inputs: () => AIChatInputs) {
  const { state, patch } = chat

  /** The shown chat is busy while its request is on the PC, also for who comes back to it. */
  function followJobs() {
    const look = () => {
      const { chatId, isStreaming } = state.get()
      const isBusy = pcJobOf(chatId) !== undefined
      if (isBusy !== isStreaming) patch({ isStreaming: isBusy })
    }
    const stops = [pcJobs.subscribe(look), state.subscribe(look)]
    look()
    return () => {
      for (const stop of stops) stop()
    }
  }

  function jobFor({ mode, text, attachments }: Request): RemoteJob {
    const { chatId, chatType, aiVideos } = state.get()
    const sources = attachments.map((one) => ({ slot: one.slot, source: remoteSourceOf(one) }))
    return {
      prompt: text,
      mode,
      auto: chatType !== 'crafting',
      chatKey: chatKeyOf(chatId),
      reference: sources.find(({ slot }) => slot === 'reference')?.source ?? null,
      targets: sources.flatMap(({ slot, source }) => (slot === 'target' && source) || []),
      settings: remoteJobSettings({ chatType, aiVideos }),
    }
  }

  /** Follows a request on the PC to its end and takes over what came of it. */
  async function follow({ chatId, requestId, job, onTaken, onFailed }: Followed): Promise<void> {
    const { projectPath: intoProject } = projectOf({ ...state.get(), chatId }, inputs())
    const stop = new AbortController()
    const pc = messagesFromPc(chat, chatId, requestId)
    pc.say('Wird an den PC gesendet …')
    setPcJob(chatId, { id: null, stop })
    let isLeft = false
    try {
      const outcome = await runRemoteJob({
        job,
        intoProject,
        signal: stop.signal,
        onStart(id) {
          setPcJob(chatId, { id, stop })
          keepJob(chatId, { id, requestId })
          onTaken?.()
        },
        onStatus: pc.say,
        onMessages: pc.take,
        onVideo: pc.place,
      })
      if (outcome.cancelled)
        return pc.say(outcome.isGivenUp ? GIVEN_UP : 'Der Lauf auf dem PC wurde gestoppt.')
      if (!outcome.projectPath) return pc.say('Der PC hat kein Projekt zurückgegeben.')
      pc.silence()
      const target = await arrive(chat, chatId, outcome)
      if (outcome.missing?.length) pc.note(target ?? chatId, gone(outcome.missing))
    } catch (error) {
      pc.silence()
      isLeft = error instanceof LeftOnPc
      const reason = isLeft
        ? `Der PC ist fertig, aber sein Ergebnis kam nicht an: ${inWords(error)} Beim nächsten Start wird es noch einmal geholt.`
        : `Der Lauf auf dem PC ist fehlgeschlagen: ${inWords(error)}`
      if (state.get().chatId === chatId) patch({ error: reason })
      else globalToast.error(reason)
      onFailed?.()
    } finally {
      pc.end()
      if (!isLeft) keepJob(chatId, null)
      setPcJob(chatId, null)
    }
  }

  /** Resolves when the PC is done with it. */
  async function sendRemoteJob(request: Request): Promise<void> {
    const { chatId } = state.get()
    if (pcJobOf(chatId)) return patch({ error: 'Der PC arbeitet noch an der letzten Anfrage dieses Chats.' })
    const job = jobFor(request)
    const message = userMessage(request.text, request.attachments)
    chat.append(message)
    const isShown = () => state.get().chatId === chatId
    let hasTaken = false
    await follow({
      chatId,
      requestId: message.id,
      job,
      onTaken() {
        hasTaken = true
        if (isShown()) request.clearSlots()
      },
      // What never reached it is written and attached still.
      onFailed() {
        if (!hasTaken && isShown()) patch({ returnedPrompt: request.text })
      },
    })
  }

  /** The PC went on while this page was loaded anew, or the application closed. */
  function takeUp() {
    if (!sendsJobsToPc()) return
    for (const [chatId, { id, requestId }] of keptJobs())
      if (!pcJobOf(chatId)) void follow({ chatId, requestId, job: id })
  }

  /** Passes the user's word on to the run on the PC; false when there is none. */
  function tell(send: (id: string) => Promise<unknown>): boolean {
    const id = pcJobOf(state.get().chatId)?.id
    if (!id) return false
    send(id).catch((error) => patch({ error: `Die Antwort kam nicht beim PC an: ${inWords(error)}` }))
    return true
  }

  return {
    followJobs,
    takeUp,
    /** Whether the PC carries requests out. A project that is open here is edited here, with the PC's engines. */
    isUsed: () => sendsJobsToPc() && !inputs().agent,
    sendRemoteJob,
    call: (name: 'autoDecision' | 'reviewAnswer', ...args: unknown[]) =>
      tell((id) => callRemoteJob(id, name, args)),
    answer: (messageId: string, { answers, ...options }: { answers: unknown; auto: boolean; text: string }) =>
      tell((id) => sendRemoteAnswers(id, messageId, answers, options)),
    /** The PC says when it has stopped; one that is away is left to itself after a moment. */
    stop(): boolean {
      const job = pcJobOf(state.get().chatId)
      if (!job) return false
      if (!job.id) job.stop.abort()
      else {
        void cancelRemoteJob(job.id).catch(() => {})
        setTimeout(() => job.stop.abort(), STOPS_WITHIN_MS)
      }
      return true
    },
  }
}

const STOPS_WITHIN_MS = 3000
