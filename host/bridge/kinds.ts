/**
 * The kinds of members that the bridge has. A member names the message that crosses and, for the
 * type checker only, the signature with which a page calls it.
 */

// biome-ignore lint/suspicious/noExplicitAny: every signature must fit
type Signature = (...args: any[]) => any

/** Carries a type through a call; there is no value behind it. */
interface Typed<T> {
  readonly type?: T
}

/** `of<(path: string) => Answer>()` stands for the signature of a member or the payload of a notice. */
export const of = <T>(): Typed<T> => ({})

export interface RequestMember<Message extends string, Call extends Signature, Sent extends unknown[]>
  extends Typed<Call> {
  kind: 'request'
  message: Message
  /** Turns the page's arguments into those that the host receives. */
  pack?: (...args: Parameters<Call>) => Sent
}

export interface ReadMember<Message extends string, Call extends Signature> extends Typed<Call> {
  kind: 'read'
  message: Message
}

export interface ValueMember<Message extends string, Value> extends Typed<Value> {
  kind: 'value'
  message: Message
}

export interface SendMember<Message extends string, Call extends Signature> extends Typed<Call> {
  kind: 'send'
  message: Message
}

interface NoticeMember<Message extends string, Payload> extends Typed<Payload> {
  kind: 'notice'
  message: Message
}

interface KeyedNoticeMember<Message extends string, Payload> extends Typed<Payload> {
  kind: 'keyedNotice'
  message: Message
}

interface PageNoticeMember<Message extends string, Payload> extends Typed<Payload> {
  kind: 'pageNotice'
  message: Message
  /** Stays subscribed while the page unloads. */
  keep?: boolean
}

interface JobTypes {
  input: unknown
  progress: unknown
  result: unknown
}

interface JobMember<Message extends string, Types extends JobTypes> extends Typed<Types> {
  kind: 'job'
  message: Message
}

interface LocalMember<Name extends string, Value> extends Typed<Value> {
  kind: 'local'
  name: Name
}

/** One question, one answer. */
export const request = <const Message extends string, Call extends Signature>(
  message: Message,
  _signature: Typed<Call>,
): RequestMember<Message, Call, Parameters<Call>> => ({ kind: 'request', message })

/** A request whose arguments reach the host in another form. */
export const packedRequest = <const Message extends string, Call extends Signature, Sent extends unknown[]>(
  message: Message,
  _signature: Typed<Call>,
  pack: (...args: Parameters<Call>) => Sent,
): RequestMember<Message, Call, Sent> => ({ kind: 'request', message, pack })

/** Answers at once and blocks the page: only for small facts that the host holds in memory. */
export const read = <const Message extends string, Call extends Signature>(
  message: Message,
  _signature: Typed<Call>,
): ReadMember<Message, Call> => ({ kind: 'read', message })

/** Read once while the page loads, a plain value from then on. */
export const value = <const Message extends string, Value>(
  message: Message,
  _type: Typed<Value>,
): ValueMember<Message, Value> => ({ kind: 'value', message })

/** Nobody waits for an answer. */
export const send = <const Message extends string, Call extends Signature>(
  message: Message,
  _signature: Typed<Call>,
): SendMember<Message, Call> => ({ kind: 'send', message })

/** `onX(callback)` answers an operation that ends exactly this subscription. */
export const notice = <const Message extends string, Payload = undefined>(
  message: Message,
  _payload?: Typed<Payload>,
): NoticeMember<Message, Payload> => ({ kind: 'notice', message })

/** `onX(key, callback)` hears only the notices of one stream or job. */
export const keyedNotice = <const Message extends string, Payload = undefined>(
  message: Message,
  _payload?: Typed<Payload>,
): KeyedNoticeMember<Message, Payload> => ({ kind: 'keyedNotice', message })

/** `onX(callback)` for the life of the page: it cannot be ended. */
export const pageNotice = <const Message extends string, Payload = undefined>(
  message: Message,
  _payload?: Typed<Payload>,
  keep = false,
): PageNoticeMember<Message, Payload> => ({ kind: 'pageNotice', message, keep })

/** Long work: one input, progress on the way, one result. It can be cancelled, and ends with its page. */
export const job = <const Message extends string, Types extends JobTypes>(
  message: Message,
  _types: Typed<Types>,
): JobMember<Message, Types> => ({ kind: 'job', message })

/** Answered inside the page, without the host or with several messages. */
export const local = <const Name extends string, Value>(
  name: Name,
  _type: Typed<Value>,
): LocalMember<Name, Value> => ({ kind: 'local', name })

/** Any member, as far as the page's object is made from it. */
export type Member =
  | { kind: 'request'; message: string; pack?: (...args: never[]) => unknown[] }
  | { kind: 'read' | 'value' | 'send' | 'notice' | 'keyedNotice' | 'job'; message: string }
  | { kind: 'pageNotice'; message: string; keep?: boolean }
  | { kind: 'local'; name: string }

export interface MemberTable {
  [name: string]: Member | MemberTable
}

type Unsubscribe = () => void

export interface JobOptions<Progress> {
  onProgress?: (progress: Progress) => void
  /** Cancels the job; the promise then fails as the host's work does. */
  signal?: AbortSignal
}

type Callback<Payload> = [Payload] extends [undefined] ? () => void : (payload: Payload) => void

/** What a page sees of a member. */
export type PageSide<M> =
  M extends RequestMember<string, infer Call, unknown[]>
    ? (...args: Parameters<Call>) => Promise<ReturnType<Call>>
    : M extends ReadMember<string, infer Call>
      ? Call
      : M extends SendMember<string, infer Call>
        ? Call
        : M extends ValueMember<string, infer Value>
          ? Value
          : M extends LocalMember<string, infer Value>
            ? Value
            : M extends NoticeMember<string, infer Payload>
              ? (callback: Callback<Payload>) => Unsubscribe
              : M extends JobMember<string, infer Types>
                ? (input: Types['input'], options?: JobOptions<Types['progress']>) => Promise<Types['result']>
                : M extends KeyedNoticeMember<string, infer Payload>
                  ? (key: string, callback: Callback<Payload>) => Unsubscribe
                  : M extends PageNoticeMember<string, infer Payload>
                    ? (callback: Callback<Payload>) => void
                    : { readonly [Name in keyof M]: PageSide<M[Name]> }
