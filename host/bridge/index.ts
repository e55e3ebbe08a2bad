import { toLocalMediaUrl } from '@/common/media/address'
import type { Member, MemberOf, PackedRequest, PageSide } from './kinds'
import type { inner, members } from './members'

export type * from './contract/comfy'
export type * from './contract/conversions'
export type { DuzQuestion, DuzReply, NarrationRequest } from './contract/engines'
export type * from './contract/gateway'
export type * from './contract/library'
export type * from './contract/media'
export type * from './contract/models'
export type * from './contract/outside'
export { SOCIAL_PLATFORMS } from './contract/outside'
export type * from './contract/projects'
export type * from './contract/records'
export { sendText } from './longText'
export { BUILD_ID, members } from './members'

/** The one door between the pages and the host. */
export type DesktopApi = PageSide<typeof members>

declare global {
  /** Absent when the pages run in a plain browser. */
  var desktopApi: DesktopApi | undefined
  /** What the window around our pages knows. */
  var zerquillWindow:
    | {
        /** The path on disk of a picked or dropped file. */
        pathOf(file: File): string
        /** Addresses of this file load its new content from now on. */
        noteChange(filePath: string): void
        /** The address that the browser loads, which is another one for each content of a file. */
        loadable(address: string): string
      }
    | undefined
  /** The browser shows videos in their own colours instead of the screen's. */
  var zerquillShowsRawColours: boolean | undefined
}

/** For code that only runs inside of the application. */
export function desktop(): DesktopApi {
  if (!globalThis.desktopApi) throw new Error('Diese Funktion gibt es nur in der Desktop-App.')
  return globalThis.desktopApi
}

/** Names a file as it is now: what was kept of the one that lay there before isn't found by it. */
export function fileNow(place: string): string {
  const address = toLocalMediaUrl(place)
  return (address && globalThis.zerquillWindow?.loadable(address)) ?? place
}

type Flat<T> = { [Name in keyof T]: T[Name] extends Member ? T[Name] : Flat<T[Name]> }[keyof T]
type AnyMember = Flat<typeof members> | Flat<typeof inner>

type HostCall<M> =
  M extends PackedRequest<infer Call, infer Sent>
    ? (...args: Sent) => ReturnType<Call>
    : M extends MemberOf<'value', infer Value>
      ? () => Value
      : M extends MemberOf<'request' | 'read' | 'send', infer Call>
        ? Call
        : never

/** By message name: what the host answers to. */
export type Requests = {
  [M in Extract<AnyMember, { kind: 'request' | 'read' | 'send' | 'value' }> as M['message']]: HostCall<M>
}

type AnyJob = Extract<AnyMember, { kind: 'job' }>

/** By message name: what a long piece of work takes, tells and gives. */
export type Jobs = { [M in AnyJob as M['message']]: NonNullable<M['type']> }

type AnyNotice = Extract<AnyMember, { kind: 'notice' | 'pageNotice' }>
type AnyKeyedNotice = Extract<AnyMember, { kind: 'keyedNotice' }>

/** By message name: what the host tells the pages. */
export type Notices = { [M in AnyNotice as M['message']]: NonNullable<M['type']> }

/** Notices of one stream, job or file; pages hear only those of the key they asked for. */
export type KeyedNotices = { [M in AnyKeyedNotice as M['message']]: NonNullable<M['type']> }
