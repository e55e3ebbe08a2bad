import { storedList, storeJson } from '@/common/basics'
import { createListeners } from '@/common/store'
import { newChatId } from '@/making/chat/pieces'
import { loadChatMessages, projectIdFromChatId, subscribeChatRemoval } from '@/making/chat/storage'
import { type Attachments, type ChatAttachment, withMore } from './attachments/types'

/** A request that is on its way into its chat. */
interface Sending {
  readonly id: number
  /** Empty once it stands in the chat. */
  readonly text: string
  readonly stop: AbortController
}

/** What belongs to a chat beside its messages: it lives as long as the page, whichever screens show it. */
export interface Room {
  /** Videos that go along with the next request. */
  readonly attachments: Attachments
  /** One German line above the field. */
  readonly error: string | null
  /** A request that could not be carried out, to be offered again. */
  readonly returnedPrompt: string
  /** The generation server is on its way for a film that waits for it. */
  readonly startingLocalServer: AbortController | null
  /** The plan whose preview is being made. */
  readonly renderingMsgId: string | null
  readonly sending: readonly Sending[]
}

const EMPTY: Room = {
  attachments: [],
  error: null,
  returnedPrompt: '',
  startingLocalServer: null,
  renderingMsgId: null,
  sending: [],
}

export const isOfRoom = (field: string): field is keyof Room => Object.hasOwn(EMPTY, field)

const rooms = new Map<string, Room>()
export const { subscribe: subscribeRooms, tell: tellRooms } = createListeners()

/** New chats that have got their project, and with it another id. */
const settled = new Map<string, string>()
export const nowOf = (chatId: string) => settled.get(chatId) ?? chatId

export const roomOf = (chatId: string): Room => rooms.get(nowOf(chatId)) ?? EMPTY

export function changeRoom(chatId: string, change: Partial<Room>): void {
  rooms.set(nowOf(chatId), { ...roomOf(chatId), ...change })
  tellRooms()
}

let draftId = newChatId()
/** All new chats are one until something is said there: what is attached and set waits for who looks elsewhere. */
export function newDraftId(): string {
  const isTaken = settled.has(draftId) || roomOf(draftId).sending.length > 0
  if (isTaken || loadChatMessages(draftId).length > 0) draftId = newChatId()
  return draftId
}

/** Several requests may come back before somebody looks. */
const withReturned = (first: string, more: string) =>
  `\n${first}\n`.includes(`\n${more}\n`) ? first : [first, more].filter(Boolean).join('\n')

/** Offers a request again that wasn't carried out. */
export const returnPrompt = (chatId: string, text: string): void =>
  changeRoom(chatId, { returnedPrompt: withReturned(roomOf(chatId).returnedPrompt, text) })

const KEY = 'videoeditor_on_its_way'
let kept = '[]'
/** What stands neither in a chat nor in its field: when the application ends now, it comes back into the field. */
subscribeRooms(() => {
  const texts = [...rooms].flatMap(([chatId, { returnedPrompt, sending }]) =>
    [returnedPrompt, ...sending.map(({ text }) => text)].flatMap((text) => (text ? [[chatId, text]] : [])),
  )
  const now = JSON.stringify(texts)
  if (now !== kept) storeJson(KEY, texts)
  kept = now
})
for (const [chatId, text] of storedList<[string, string]>(KEY))
  returnPrompt(projectIdFromChatId(chatId) ? chatId : draftId, text)

export function forgetRoom(chatId: string): void {
  if (rooms.delete(chatId)) tellRooms()
}
subscribeChatRemoval(forgetRoom)

/** What is said in one chat goes on in another one, and so does what stands beside its field. */
export function moveRoom(from: string, to: string): void {
  if (from === to) return
  const [left, here] = [roomOf(from), roomOf(to)]
  rooms.delete(from)
  if (projectIdFromChatId(from) === null) settled.set(from, to)
  changeRoom(to, {
    ...here,
    attachments: withMore(here.attachments, left.attachments),
    returnedPrompt: withReturned(here.returnedPrompt, left.returnedPrompt),
    sending: [...here.sending, ...left.sending],
  })
}

/** Changes a video wherever it is by now. */
export function changeAttachment(id: number, fields: Partial<ChatAttachment>): void {
  for (const [chatId, { attachments }] of rooms) {
    const at = attachments.findIndex((one) => one.id === id)
    if (at >= 0) changeRoom(chatId, { attachments: attachments.with(at, { ...attachments[at]!, ...fields }) })
  }
}

export const isBesideField = (id: number): boolean =>
  [...rooms.values()].some(({ attachments }) => attachments.some((one) => one.id === id))

let sent = 0

/** Notes that a request is on its way; until that ends, further ones wait. */
export function beginSending(chatId: string, text: string) {
  const id = ++sent
  const stop = new AbortController()
  const change = (next: (sending: readonly Sending[]) => readonly Sending[]) => {
    // Its chat may have got its project meanwhile.
    for (const [place, { sending }] of rooms)
      if (sending.some((one) => one.id === id)) changeRoom(place, { sending: next(sending) })
  }
  changeRoom(chatId, { sending: [...roomOf(chatId).sending, { id, text, stop }] })
  return {
    id,
    /** Whoever wrote it has taken it back. */
    signal: stop.signal,
    standsInChat: () =>
      change((sending) => sending.map((one) => (one.id === id ? { ...one, text: '' } : one))),
    end: () => change((sending) => sending.filter((one) => one.id !== id)),
  }
}

/** Takes back the requests on their way into a chat, or else the start of its server; false when there is neither. */
export function takeBack(chatId: string): boolean {
  const { sending, startingLocalServer: start } = roomOf(chatId)
  const starts = start && !start.signal.aborted ? [start] : []
  const stops = sending.length > 0 ? sending.map(({ stop }) => stop) : starts
  for (const stop of stops) stop.abort()
  return stops.length > 0
}

export type SendingMark = ReturnType<typeof beginSending>
