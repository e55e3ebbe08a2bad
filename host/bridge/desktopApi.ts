import type { HostConnection } from './connection'
import type { DesktopApi } from './index'
import type { Member, MemberTable } from './kinds'
import { localMembers } from './localMembers'
import { members } from './members'

// biome-ignore lint/suspicious/noExplicitAny: the table's types hold for what is made from it
type AnyFunction = (...args: any[]) => unknown

const isMember = (entry: Member | MemberTable): entry is Member => typeof entry.kind === 'string'

/** Makes the page's object from the table of members. */
export function buildDesktopApi(host: HostConnection): DesktopApi {
  const own: Record<string, unknown> = localMembers(host)
  const droppedOnUnload = new Set<string>()

  const makeMember = (member: Member): unknown => {
    const { kind } = member
    if (kind === 'local') return own[member.name]
    const { message } = member
    const on = (name: string, callback: AnyFunction) => {
      if (typeof callback !== 'function') throw new TypeError(`${message}: a function is needed`)
      return host.subscribe(name, (payload) => callback(...(payload === undefined ? [] : [payload])))
    }
    switch (kind) {
      case 'request':
        return (...args: unknown[]) =>
          host.request(message, member.pack ? member.pack(...(args as never[])) : args)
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
        if (!member.keep) droppedOnUnload.add(message)
        return (callback: AnyFunction) => void on(message, callback)
    }
  }

  const make = (table: MemberTable): object =>
    Object.freeze(
      Object.fromEntries(
        Object.entries(table).map(([name, entry]) => [
          name,
          isMember(entry) ? makeMember(entry) : make(entry),
        ]),
      ),
    )

  const api = make(members) as DesktopApi
  addEventListener('pagehide', () => {
    for (const message of droppedOnUnload) host.unsubscribeAll(message)
  })
  return api
}
