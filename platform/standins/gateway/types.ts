export interface GatewayEvent {
  event: string
  data: unknown
}

/** A field of a form as it arrived; files keep their bytes only up to some size. */
export interface SentField {
  field: string
  value?: string
  fileName?: string
  type?: string
  size?: number
  bytes?: Uint8Array
}

export interface EditRequest {
  fields: SentField[]
  text(field: string): string | undefined
  /** Names of the files in this field. */
  files(field: string): string[]
}

export interface ScriptedEdit {
  events?: readonly GatewayEvent[]
  /** A refusal; events come before it all the same. */
  status?: number
  /** Follows the events as it stands. */
  raw?: string
  /** Line breaks as a proxy writes them. */
  crlf?: true
  /** Stops in the middle of this event, and goes on later. */
  pauseIn?: { event: string; ms: number }
  /** Stays open behind the last event. */
  staysOpen?: true
}

export type EditScript = ScriptedEdit | ((request: EditRequest) => ScriptedEdit | undefined)

interface DirectorStep {
  state: { waves?: unknown[]; [field: string]: unknown }
  look: Record<string, unknown> | null
  timeline: string | null
  probe?: true
}

export interface DirectorMove {
  move: string
  state?: Record<string, unknown>
  [field: string]: unknown
}

/** What is kept of a run: its parts by their names, and the videos among them. */
export interface KeptRun {
  parts: Record<string, unknown>
  videos?: Record<string, Uint8Array>
  prompt?: string
  targets?: string[]
}

export interface GatewayOptions {
  /** Answers to edits, in their order; functions answer each request that they know. */
  edits?: readonly EditScript[]
  /** Without it the first cut is planned at once, and the film is done with it. */
  director?: (step: DirectorStep) => DirectorMove | Promise<DirectorMove>
  /** What is answered under a path in place of the usual; a function may look at the body. */
  answers?: Readonly<Record<string, unknown>>
}

export interface SeenRequest {
  path: string
  query: Record<string, string>
  /** Decoded JSON, or null. */
  body: unknown
  edit?: EditRequest
  /** "given up" when the client left before its answer was whole. */
  end?: 'answered' | 'given up'
}
