import { setTimeout as sleep } from 'node:timers/promises'
import { messageOf } from '@/common/basics'
import type { KeyedNotices, Notices, Requests } from '@/host/bridge'

import { checkPathArguments } from './pathArguments'

/** The page that a request came from; notices can go back to it alone. */
export interface Sender {
  notify<M extends keyof Notices>(message: M, payload?: Notices[M]): void
  notifyKey<M extends keyof KeyedNotices>(message: M, key: string, payload?: KeyedNotices[M]): void
  /** Aborted when the page goes away. */
  readonly gone: AbortSignal
}

/** A table rather than a conditional type: only so do the literals in a handler's answer keep their type. */
type Handlers = {
  [M in keyof Requests]: (
    sender: Sender,
    ...args: Parameters<Requests[M]>
  ) => ReturnType<Requests[M]> | Promise<ReturnType<Requests[M]>>
}

export type Handler<M extends keyof Requests> = Handlers[M]

type StoredHandler = (sender: Sender, ...args: unknown[]) => unknown

const handlers = new Map<string, StoredHandler>()
const pages = new Set<Sender>()

/** What the host did last, for the crash record. */
export const lastAction = { text: '', at: 0 }

export function stampAction(text: string) {
  lastAction.text = text
  lastAction.at = Date.now()
}

/** What the page said last that it is doing. */
export const lastHeartbeat = { text: '', at: 0 }

/** Answers one kind of request. A later registration replaces the former one. */
export function handle<M extends keyof Requests>(message: M, handler: Handler<M>) {
  handlers.set(message, handler as StoredHandler)
}

/** Their answer is the bare result, so that a refusal would count as one: they fail instead. */
const bare = new Set<string>([
  'multicam:timecodes',
  'reverseClip:process',
  'vdm2:analyze',
  'vdm2:face-boxes',
  'vdm2:read-record',
  'vdm2:write-artifact',
])

/** For messages whose arguments another module gives a form; their answer is the bare result. */
export function handleRaw(message: string, handler: StoredHandler) {
  handlers.set(message, handler)
  bare.add(message)
}

const HELD_UP_MS = 100
let former: Promise<unknown> = Promise.resolve()

/** Requests begin as they came, such as a save and then the closing; one that a sleeping disk keeps waiting is passed. */
async function inOrder(check: Promise<void>) {
  const before = former
  former = Promise.race([Promise.allSettled([before, check]), sleep(HELD_UP_MS, undefined, { ref: false })])
  await before
  return check
}

export async function runHandler(sender: Sender, message: string, args: unknown[]): Promise<unknown> {
  const handler = handlers.get(message)
  if (!handler) throw new Error(`No handler registered for '${message}'`)
  stampAction(message)
  try {
    await inOrder(checkPathArguments(message, args))
  } catch (error) {
    console.warn(`[IPC] ${message}:`, messageOf(error))
    if (bare.has(message)) throw error
    return { success: false, error: messageOf(error) }
  }
  return handler(sender, ...args)
}

export function notifyPages<M extends keyof Notices>(message: M, payload?: Notices[M]) {
  for (const page of pages) page.notify(message, payload)
}

export function notifyKey<M extends keyof KeyedNotices>(message: M, key: string, payload?: KeyedNotices[M]) {
  for (const page of pages) page.notifyKey(message, key, payload)
}

export function addPage(page: Sender): () => void {
  pages.add(page)
  return () => pages.delete(page)
}
