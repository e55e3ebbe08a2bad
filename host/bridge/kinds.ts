/**
 * The kinds of members that the bridge has. A member is written with what a page calls it by, for the type checker
 * only; its family tells the message that crosses.
 */

// biome-ignore lint/suspicious/noExplicitAny: every signature must fit
type Signature = (...args: any[]) => any

type Unsubscribe = () => void

export interface JobOptions<Progress> {
  onProgress?: (progress: Progress) => void
  /** Cancels the job; the promise then fails as the host's work does. */
  signal?: AbortSignal
}

type Callback<Payload> = [Payload] extends [undefined] ? () => void : (payload: Payload) => void

/** What a page sees of a member, by its kind. */
interface PageSides<Type> {
  /** One question, one answer. */
  request: Type extends Signature ? (...args: Parameters<Type>) => Promise<ReturnType<Type>> : never
  /** Answers at once and blocks the page: only for small facts that the host holds in memory. */
  read: Type
  /** Read once while the page loads, a plain value from then on. */
  value: Type
  /** Nobody waits for an answer. */
  send: Type
  /** `onX(callback)` answers an operation that ends exactly this subscription. */
  notice: (callback: Callback<Type>) => Unsubscribe
  /** `onX(key, callback)` hears only the notices of one stream or job. */
  keyedNotice: (key: string, callback: Callback<Type>) => Unsubscribe
  /** `onX(callback)` for the life of the page: it cannot be ended. */
  pageNotice: (callback: Callback<Type>) => void
  /** Long work: one input, progress on the way, one result. It can be cancelled, and ends with its page. */
  job: Type extends { input: unknown; progress: unknown; result: unknown }
    ? (input: Type['input'], options?: JobOptions<Type['progress']>) => Promise<Type['result']>
    : never
  /** Answered inside the page, without the host or with several messages. */
  local: Type
}

type Kind = keyof PageSides<unknown>

export interface MemberOf<OfKind extends Kind, Type, Own extends string = string> {
  kind: OfKind
  /** Its name in the message, where the page calls it by another one. */
  own?: Own
  readonly type?: Type
}

export interface PackedRequest<Call extends Signature, Sent extends unknown[]>
  extends MemberOf<'request', Call, ''> {
  /** Turns the page's arguments into those that the host receives. */
  pack: (...args: Parameters<Call>) => Sent
}

const ofKind =
  <OfKind extends Kind>(kind: OfKind) =>
  <Type = undefined, Own extends string = ''>(own?: Own): MemberOf<OfKind, Type, Own> => ({ kind, own })

/** `request<[path: string], Answer>()`: what a page hands over, and what it gets. */
export const request: <Args extends unknown[], Answer, Own extends string = ''>(
  own?: Own,
) => MemberOf<'request', (...args: Args) => Answer, Own> = ofKind('request')
export const read = ofKind('read')
export const value = ofKind('value')
export const send = ofKind('send')
export const notice = ofKind('notice')
export const keyedNotice = ofKind('keyedNotice')
export const job = ofKind('job')
export const local = ofKind('local')

/** With `keep` it stays subscribed while the page unloads. */
export const pageNotice = <Payload>(
  keep = false,
): MemberOf<'pageNotice', Payload, ''> & { keep: boolean } => ({
  kind: 'pageNotice',
  keep,
})

/** `of<(path: string) => Answer>()` stands for the signature of a packed request. */
export const of = <Type>(): { readonly type?: Type } => ({})

/** A request whose arguments reach the host in another form. */
export const packedRequest = <Call extends Signature, Sent extends unknown[]>(
  _signature: { readonly type?: Call },
  pack: (...args: Parameters<Call>) => Sent,
): PackedRequest<Call, Sent> => ({ kind: 'request', pack })

/** Any member, as far as the page's object is made from it. */
export interface Member {
  kind: Kind
  message?: string
  own?: string
  pack?: (...args: never[]) => unknown[]
  keep?: boolean
}

export interface MemberTable {
  [name: string]: Member | MemberTable
}

export const isMember = (entry: Member | MemberTable): entry is Member => typeof entry.kind === 'string'

type Short<Name> = Name extends `on${infer Event}`
  ? Event extends Capitalize<Event>
    ? Uncapitalize<Event>
    : Name
  : Name

type Named<Prefix extends string, Table> = {
  readonly [Name in keyof Table]: Table[Name] extends MemberOf<Kind, unknown, infer Own>
    ? Table[Name] & { message: `${Prefix}${Own extends '' ? Short<Name & string> : Own}` }
    : Table[Name]
}

/** Members whose messages begin alike and go on with the member's name, notices without their "on". */
export const family = <const Prefix extends string, Table extends MemberTable>(
  prefix: Prefix,
  table: Table,
) =>
  Object.fromEntries(
    Object.entries(table).map(([name, entry]) => {
      const short = name.replace(/^on([A-Z])/, (_, first: string) => first.toLowerCase())
      return [name, isMember(entry) ? { ...entry, message: prefix + (entry.own ?? short) } : entry]
    }),
  ) as Named<Prefix, Table>

export type PageSide<M> =
  M extends MemberOf<infer OfKind, infer Type>
    ? PageSides<Type>[OfKind]
    : { readonly [Name in keyof M]: PageSide<M[Name]> }
