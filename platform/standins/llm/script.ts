interface ChatMessage {
  role: string
  content?: unknown
  [field: string]: unknown
}

/** What a client asked, under whichever of the server's protocols. */
export interface ChatRequest {
  model: string
  messages: ChatMessage[]
  stream?: boolean
  tools?: unknown[]
  [field: string]: unknown
}

export interface ScriptedCall {
  name: string
  /** A text goes out as it stands, also when it is no JSON. */
  arguments: Record<string, unknown> | string
  id?: string
}

/** One answer of the model as data. What is left out is as with a healthy server. */
export interface ScriptedAnswer {
  /** Answers only requests whose last message holds this; others go to the next entry. */
  when?: string | RegExp
  /** Says, each time, what messages want that hold this. Of all others a film is ordered where nothing is yet. */
  reads?: string | RegExp
  /** How often it answers; once when left out. */
  times?: number
  text?: string
  calls?: ScriptedCall[]
  /** How the model writes its calls: read by the server, as `<tool_call>` text, or as a bare JSON object. */
  callsAs?: 'native' | 'tag' | 'json'
  finishReason?: 'stop' | 'length' | 'tool_calls'
  /** The model that answers, where it is not the one asked for. */
  model?: string
  /** Further fields of the answer beside `choices`. */
  fields?: Record<string, unknown>
  /** Silence before the headers, before the first text and between the pieces of a stream. */
  waitMs?: number
  /** Silence until the test has seen what shows meanwhile. */
  until?: Promise<unknown>
  firstTextMs?: number
  pieceMs?: number
  /** Characters of each streamed piece. */
  pieceLength?: number
  /** The connection drops: before the headers, or after so many characters of the body. */
  breakAfter?: 'request' | number
  /** A refusal, with `error` as its reason. */
  status?: number
  error?: string
  /** This body in place of the protocol's. */
  raw?: string
}

/** A function answers each request for which it returns something. */
export type ScriptEntry = string | ScriptedAnswer | ((request: ChatRequest) => ScriptedAnswer | undefined)

export const OUT_OF_MEMORY: ScriptedAnswer = {
  status: 500,
  error: 'llama runner process has terminated: cudaMalloc failed: out of memory',
}

/** How the question begins by which the application reads what people write in the chat. */
const READS = 'You read one message that somebody wrote to the assistant'

/** That message with what is there, or null for every other request. */
function readIn({ messages }: ChatRequest) {
  if (!String(messages[0]?.content).startsWith(READS)) return null
  const [state = '', message = ''] = String(messages.at(-1)?.content).split('\nMESSAGE: ')
  return { state, message }
}

function usualReading({ state, message }: NonNullable<ReturnType<typeof readIn>>): ScriptedAnswer {
  const [place] = /(?<=^STATE: )[A-Z]+/.exec(state) ?? []
  const said = { EMPTY: { want: 'film', about: message }, ASKED: { want: 'answer', choice: message } }[
    place ?? ''
  ]
  return { text: JSON.stringify(said ?? { want: 'talk' }) }
}

const lastText = ({ messages }: ChatRequest): string => {
  const content = messages.at(-1)?.content ?? ''
  return typeof content === 'string' ? content : JSON.stringify(content)
}

/** Hands out the entries in their order, each as often as it says. */
export function createScript(entries: readonly ScriptEntry[] = []) {
  const left: { entry: ScriptEntry; times: number }[] = []
  const add = (...more: ScriptEntry[]) => {
    for (const entry of more) {
      const times =
        typeof entry === 'function' ? Infinity : typeof entry === 'string' ? 1 : (entry.times ?? 1)
      left.push({ entry, times })
    }
  }
  add(...entries)

  const answerOf = (entry: ScriptEntry, request: ChatRequest): ScriptedAnswer | undefined => {
    if (typeof entry === 'function') return entry(request)
    if (typeof entry === 'string') return { text: entry }
    const { when, reads } = entry
    if (reads) return undefined
    if (when === undefined) return entry
    return holds(lastText(request), when) ? entry : undefined
  }

  return {
    add,
    next(request: ChatRequest): ScriptedAnswer {
      const read = readIn(request)
      if (read) {
        const isMeant = ({ entry }: (typeof left)[number]) =>
          typeof entry === 'object' && entry.reads && holds(read.message, entry.reads)
        return (left.find(isMeant)?.entry as ScriptedAnswer | undefined) ?? usualReading(read)
      }
      for (const item of left) {
        const answer = item.times > 0 ? answerOf(item.entry, request) : undefined
        if (!answer) continue
        item.times--
        return answer
      }
      return { status: 500, error: `The script has no answer left for: ${lastText(request).slice(0, 200)}` }
    },
  }
}

const holds = (text: string, what: string | RegExp) =>
  typeof what === 'string' ? text.includes(what) : text.search(what) >= 0
