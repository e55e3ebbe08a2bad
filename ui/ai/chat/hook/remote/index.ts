import { inWords } from '@/common/reasons'
import type { ChatModeId } from '@/making/chat/modes'
import type { Reading } from '@/making/chat/reading'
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
import { holdQueuedChatMessages } from '../../queue'
import { orderNow } from '../auto'
import type { Chat } from '../chat'
import { tellFailure } from '../failure'
import { projectOf } from '../project'
import type { Request } from '../request'
import { returnPrompt } from '../room'
import { openGateIn } from '../situation'
import type { AIChatInputs } from '../types'
import { userMessage } from '../userMessage'
import { arrive, chatKeyOf } from './arrive'
import { keepJob, keptJobs, pcJobOf, pcNow, setPcJob, tellLeft } from './jobs'
import { messagesFromPc } from './messages'

interface Followed {
  chatId: string
  /** The message of the request, whose place the PC's own takes. */
  requestId: string
  job: RemoteJob | string
  /** Given to a PC with another address: this one may not know it. */
  isElsewhere?: boolean
  onTaken?(): void
  onFailed?(): void
}

const GIVEN_UP = 'Ich warte nicht mehr auf den PC. Dass er den Lauf gestoppt hat, hat er nicht bestätigt.'

const gone = (missing: readonly unknown[]) =>
  `Im Projekt fehlen ${missing.length} Datei(en), die von diesem Gerät kamen und hier nicht mehr liegen: ${missing.slice(0, 3).join(', ')}`

/** A chat of a device: the PC carries its requests out and sends back what came of them. */
export function createRemoteChat(chat: Chat, inputs: (chatId?: string) => AIChatInputs) {
  const { state, patch } = chat

  const jobFor = async (request: Request, mode: ChatModeId): Promise<RemoteJob> => {
    const { text, chatId, chatType, aiVideos, attachments } = request
    const order = mode === 'auto' ? (request.order ?? (await orderNow(chatType, text))) : null
    const sources = attachments.map((one) => ({ slot: one.slot, source: remoteSourceOf(one) }))
    return {
      prompt: text,
      mode,
      auto: chatType !== 'crafting',
      chatKey: chatKeyOf(chatId),
      reference: sources.find(({ slot }) => slot === 'reference')?.source ?? null,
      targets: sources.flatMap(({ slot, source }) => (slot === 'target' && source) || []),
      settings: remoteJobSettings({ chatType, aiVideos, order }),
    }
  }

  /** Follows a request on the PC to its end and takes over what came of it. */
  async function follow({ chatId, requestId, job, isElsewhere, onTaken, onFailed }: Followed) {
    const { projectPath: intoProject } = projectOf({ ...state.get(), chatId }, inputs(chatId))
    const stop = new AbortController()
    const pc = messagesFromPc(chat, chatId, requestId)
    pc.say('Wird an den PC gesendet …')
    setPcJob(chatId, { id: null, stop })
    let isLeft: boolean | undefined
    try {
      const outcome = await runRemoteJob({
        job,
        intoProject,
        signal: stop.signal,
        onStart(id) {
          setPcJob(chatId, { id, stop })
          if (typeof job !== 'string') keepJob(chatId, { id, requestId, pc: pcNow() })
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
      isLeft = isElsewhere || error instanceof LeftOnPc
      if (isElsewhere) return tellLeft()
      const reason = isLeft
        ? `Das Ergebnis vom PC kam nicht an: ${inWords(error)} Beim nächsten Start wird es noch einmal geholt.`
        : `Der Lauf auf dem PC ist fehlgeschlagen: ${inWords(error)}`
      tellFailure(chat, chatId, reason)
      onFailed?.()
    } finally {
      pc.end()
      if (!isLeft) keepJob(chatId, null)
      setPcJob(chatId, null)
    }
  }

  /** Resolves when the PC is done with it; false when it never got there. */
  async function sendRemoteJob(request: Request, mode: ChatModeId): Promise<boolean> {
    const { chatId, text, attachments } = request
    if (pcJobOf(chatId)) {
      tellFailure(chat, chatId, 'Der PC arbeitet noch an der letzten Anfrage dieses Chats.', text)
      return false
    }
    const job = await jobFor(request, mode)
    const message = userMessage(text, attachments)
    chat.say(chatId, message)
    let hasTaken = false
    let hasFailed = false
    await follow({
      chatId,
      requestId: message.id,
      job,
      onTaken: () => void (hasTaken = true),
      onFailed: () => void (hasFailed = true),
    })
    // What never reached it is written and attached still.
    if (hasTaken || !hasFailed) return true
    returnPrompt(chatId, text)
    return false
  }

  /** The PC went on while this page was loaded anew, or the application closed. */
  function takeUp() {
    if (!sendsJobsToPc()) return tellLeft()
    for (const [chatId, { id, requestId, pc }] of keptJobs())
      if (!pcJobOf(chatId)) void follow({ chatId, requestId, job: id, isElsewhere: pc !== pcNow() })
  }

  /** Passes the user's word on to the run on the PC; false when there is none. */
  function tell(send: (id: string) => Promise<unknown>, chatId = state.get().chatId): boolean {
    const id = pcJobOf(chatId)?.id
    if (!id) return false
    send(id).catch((error) => patch({ error: `Die Antwort kam nicht beim PC an: ${inWords(error)}` }, chatId))
    return true
  }

  /** The PC says when it has stopped; one that is away is left to itself after a moment. */
  function stop(chatId = state.get().chatId): boolean {
    const job = pcJobOf(chatId)
    if (!job) return false
    holdQueuedChatMessages(chatId)
    if (!job.id) job.stop.abort()
    else {
      void cancelRemoteJob(job.id).catch(() => {})
      setTimeout(() => job.stop.abort(), STOPS_WITHIN_MS)
    }
    return true
  }

  return {
    takeUp,
    /** Whether the PC carries requests out. A project that is open here is edited here, with the PC's engines. */
    isUsed: (chatId?: string) => sendsJobsToPc() && !inputs(chatId).agent,
    sendRemoteJob,
    call: (name: 'autoDecision' | 'reviewAnswer', ...args: unknown[]) =>
      tell((id) => callRemoteJob(id, name, args)),
    answer: (messageId: string, { answers, ...options }: { answers: unknown; auto: boolean; text: string }) =>
      tell((id) => sendRemoteAnswers(id, messageId, answers, options)),
    stop,
    /** What is said in a chat to the run there; false for all else. */
    hears(chatId: string, { want }: Reading): boolean {
      if (want === 'stop') return stop(chatId)
      const gate = want === 'accept' || want === 'decline' ? openGateIn(chatId) : undefined
      const decision = [gate?.id, want === 'accept']
      return gate !== undefined && tell((id) => callRemoteJob(id, 'autoDecision', decision), chatId)
    },
  }
}

const STOPS_WITHIN_MS = 3000
