/*
 * Walks the table of members and makes from it the frozen object that pages call, with one
 * `HostConnection` behind it. The kind of an entry decides whether it becomes a function that
 * asks, sends or subscribes, or a plain value. Values are read during the build, so the host must
 * be able to answer `readNow` by then. Long work goes through `runJob`, and a few members are
 * answered in the page by `localMembers`. On `pagehide`, page notices not marked `keep` are
 * dropped by message name.
 */
import { defer, inTime, withStop } from '@/common/async'
import { attempt, mapValues } from '@/common/basics'
import type { HostConnection } from './connection'
import type { DesktopApi, OAuthCallback } from './index'
import { isMember, type JobOptions, type Member, type MemberTable } from './kinds'
import { BUILD_ID, inner, members } from './members'

const OAUTH_WAIT = 120_000

/**
 * `Win32` gives `win32` and `MacIntel` gives `darwin`; whatever else the browser reports counts as
 * `linux`.
 */
function currentPlatform(): DesktopApi['platform'] {
  if (navigator.platform.startsWith('Win')) return 'win32'
  return navigator.platform.startsWith('Mac') ? 'darwin' : 'linux'
}

type LocalMembers = Pick<
  DesktopApi,
  'getPathForFile' | 'watchFile' | 'waitForOAuthCode' | '__buildId' | 'platform' | 'isDesktop'
>

/** The members that are answered in the page. */
const localMembers = (host: HostConnection): LocalMembers => ({
  __buildId: BUILD_ID,
  platform: currentPlatform(),
  isDesktop: true,

  getPathForFile(file) {
    return attempt(() => globalThis.zerquillWindow?.pathOf(file) ?? '', '')
  },

  watchFile(filePath, callback) {
    // Subscribed before the host is asked to watch, so that no change falls in between.
    // `noteChange` comes before the callback, so that a callback which loads the file again gets
    // the new content.
    const unsubscribe = host.subscribe(`${inner.file.changed.message}:${filePath}`, (payload) => {
      globalThis.zerquillWindow?.noteChange(filePath)
      callback((payload as { eventType: 'change' | 'rename' }).eventType)
    })
    // A failed watch or unwatch is swallowed; the caller of `watchFile` does not hear of it.
    const ask = (message: string) => void host.request(message, [filePath]).catch(() => {})
    ask(inner.file.watch.message)
    return {
      close() {
        unsubscribe()
        ask(inner.file.unwatch.message)
      },
    }
  },

  waitForOAuthCode(options) {
    const { state, timeoutMs = OAUTH_WAIT } = options ?? {}
    // Without it anybody who calls the local port could hand us a code.
    if (!state) return Promise.resolve(null)
    // Resolved only by a callback with the same state; others are passed over and the wait goes
    // on. An error or an empty code gives null, as does the timeout, and the subscription ends in
    // each case.
    const { promise, resolve } = defer<string | null>()
    const unsubscribe = host.subscribe(inner.oauth.callback.message, (payload) => {
      const callback = payload as OAuthCallback
      if (callback.state === state) resolve(callback.error ? null : callback.code || null)
    })
    return inTime(promise, timeoutMs, () => null).finally(unsubscribe)
  },
})

// biome-ignore lint/suspicious/noExplicitAny: the table's types hold for what is made from it
type AnyFunction = (...args: any[]) => unknown

/** Asks for long work: hears its progress under a key of its own and cancels it there. */
export async function runJob(
  host: HostConnection,
  message: string,
  input: unknown,
  { onProgress, signal }: JobOptions<unknown> = {},
): Promise<unknown> {
  // A signal that was aborted beforehand ends it here, before anything is subscribed or sent.
  signal?.throwIfAborted()
  const key = crypto.randomUUID()
  const stopHearing = onProgress && host.subscribe(`${inner.job.progress.message}:${key}`, onProgress)
  const cancel = () => void host.request(inner.job.cancel.message, [key]).catch(() => {})
  try {
    // The `await` is needed: without it `finally` would end the progress subscription while the
    // work still runs, and `catch` would not see its failure.
    return await withStop(signal, cancel, () => host.request(message, [key, input]))
  } catch (error) {
    // Whatever stopped work complains of, it was stopped.
    signal?.throwIfAborted()
    throw error
  } finally {
    stopHearing?.()
  }
}

/** Makes the page's object from the table of members. */
export function buildDesktopApi(host: HostConnection): DesktopApi {
  const own: Record<string, unknown> = localMembers(host)
  const droppedOnUnload = new Set<string>()

  // Entries outside of a family have no message, so their name takes its place.
  const makeMember = (name: string, { kind, message = name, pack, keep }: Member): unknown => {
    const on = (heard: string, callback: AnyFunction) => {
      if (typeof callback !== 'function') throw new TypeError(`${message}: a function is needed`)
      // A notice without a payload calls the callback with no argument at all; null is handed on
      // as a value.
      return host.subscribe(heard, (payload) => callback(...(payload === undefined ? [] : [payload])))
    }
    switch (kind) {
      case 'local':
        // Looked up by name alone, so each `local` entry needs its namesake in `localMembers`, or
        // it comes out undefined.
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
        // Noted while the object is built, whether or not a page ever subscribes.
        if (!keep) droppedOnUnload.add(message)
        return (callback: AnyFunction) => void on(message, callback)
    }
  }

  // Goes down into nested tables and freezes every level, so pages cannot replace a member.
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
