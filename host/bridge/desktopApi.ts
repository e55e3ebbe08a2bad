import { mapValues } from '@/common/basics'
import type { HostConnection } from './connection'
import type { DesktopApi } from './index'
import { isMember, type JobOptions, type Member, type MemberTable } from './kinds'
import { localMembers } from './localMembers'
import { inner, members } from './members'

// biome-ignore lint/suspicious/noExplicitAny: the table's types hold for what is made from it
type AnyFunction = (...args: any[]) => unknown

/** Asks for long work: hears its progress under a key of its own and cancels it there. */
export async function runJob(
  host: HostConnection,
  message: string,
  input: unknown,
  { onProgress, signal }: JobOptions<unknown> = {},
): Promise<unknown> {
  signal?.throwIfAborted()
  const key = crypto.randomUUID()
  const stopHearing = onProgress && host.subscribe(`${inner.job.progress.message}:${key}`, onProgress)
  const cancel = () => void host.request(inner.job.cancel.message, [key]).catch(() => {})
  signal?.addEventListener('abort', cancel)
  try {
    return await host.request(message, [key, input])
  } catch (error) {
    // Whatever stopped work complains of, it was stopped.
    signal?.throwIfAborted()
    throw error
  } finally {
    stopHearing?.()
    signal?.removeEventListener('abort', cancel)
  }
}

/** Makes the page's object from the table of members. */
export function buildDesktopApi(host: HostConnection): DesktopApi {
  const own: Record<string, unknown> = localMembers(host)
  const droppedOnUnload = new Set<string>()

  const makeMember = (name: string, { kind, message = name, pack, keep }: Member): unknown => {
    const on = (heard: string, callback: AnyFunction) => {
      if (typeof callback !== 'function') throw new TypeError(`${message}: a function is needed`)
      return host.subscribe(heard, (payload) => callback(...(payload === undefined ? [] : [payload])))
    }
    switch (kind) {
      case 'local':
        return own[name]
      case 'request':
        return (...args: unknown[]) => host.request(message, pack ? pack(...(args as never[])) : args)
      case 'job':
        return (input: unknown, options?: JobOptions<unknown>) => runJob(host, message, input, options)
      case 'read':
        return (...args: unknown[]) => host.readNow(message, args)
      case 'value':
        return host.readNow(message, [])
      case 'send':
        return (action?: unknown) => host.send(message, [String(action ?? '')])
      case 'notice':
        return (callback: AnyFunction) => on(message, callback)
      case 'keyedNotice':
        return (key: string, callback: AnyFunction) => on(`${message}:${key}`, callback)
      case 'pageNotice':
        if (!keep) droppedOnUnload.add(message)
        return (callback: AnyFunction) => void on(message, callback)
    }
  }

  const make = (table: MemberTable): object =>
    Object.freeze(
      mapValues(table, (entry, name) => (isMember(entry) ? makeMember(name, entry) : make(entry))),
    )

  const api = make(members) as DesktopApi
  addEventListener('pagehide', () => {
    for (const message of droppedOnUnload) host.unsubscribeAll(message)
  })
  return api
}
