import type { OpenProject } from '@/common/editing'
import type { ModelMessage } from '@/common/models'

/**
 * What a time of the film is: a place, a first or last picture, a moment of the named clip, or a length that may end
 * with the film.
 */
export type FilmTime = 'put' | 'from' | 'to' | 'inClip' | 'length'

export interface FieldSchema {
  type?: 'string' | 'number' | 'boolean' | 'object' | 'array'
  description?: string
  enum?: readonly string[]
  items?: FieldSchema
  properties?: Readonly<Record<string, FieldSchema>>
  required?: readonly string[]

  // What follows helps to read calls; models aren't told of it.
  /** Other names that models give the field. */
  also?: readonly string[]
  words?: Readonly<Record<string, string | number>> | ((said: string) => string | null | undefined)
  /** The field of a record that a plain value stands for. */
  bare?: string
  /** 1 is the whole: "50%" means 0.5. */
  isShare?: true
  /** Told to whoever gives it in percent. */
  isPixels?: true
  /** Whether "50%" means 50, by the fields beside it; else it means nothing. */
  takesPercent?: (beside: ToolInput) => boolean
  /** The largest of a field in percent, which models also write as a share of 1. */
  percentUpTo?: number
  /** A call that waits for the user's word means the picture that was there. */
  filmTime?: FilmTime
  /** Its reader knows more fields than the schema names. */
  isOpen?: true
}

/** What a model sends, in the forms that the tool's schema names. */
// biome-ignore lint/suspicious/noExplicitAny: its fields may hold anything
export type ToolInput = Record<string, any>

/** Answers are for the model: refusals are English sentences that say what to do instead. */
export interface AgentToolResult {
  ok: boolean
  error?: string
  /** What was corrected or left out. */
  warnings?: string[]
  note?: string
  [field: string]: unknown
}

/** Something that the assistant can do with a project. */
export interface AgentTool {
  name: string
  /** Tells the model what it does and when to use it. */
  description: string
  input: Record<string, FieldSchema>
  required?: readonly string[]
  changes?: boolean
  /** Offered in projects that are a graphic. */
  onlyInGraphics?: boolean
  /** Changes go through `apply` alone. Gives the fields of a success, or raises what is wrong (`refuse`). */
  run(project: OpenProject, input: ToolInput): Record<string, unknown> | Promise<Record<string, unknown>>
}

/** A tool that a caller hands to one run, for work outside of the open timeline or around it. */
export interface RunTool extends AgentTool {
  /** True unless said otherwise. */
  touchesLiveTimeline?: boolean
  /** The request may need this tool: what the model hears of that, once. Then its word holds. */
  reminder?: string
  /** The request says so itself: with this the tool is called in the place of a model that never does. */
  owed?: ToolInput
  /** It takes the whole request along: nothing is to be changed here after it. */
  endsRequest?: boolean
}

export interface ParsedToolCall {
  id: string
  /** Empty for a call that could not be read. */
  name: string
  input: ToolInput
  parseError?: string
}

export type ChatMessage = ModelMessage

/** What the assistant is given to work with. */
export interface Toolsets {
  graphics?: boolean
  /** Only the tools that draw. */
  drawing?: boolean
  /** The whole drawing as one call. */
  script?: boolean
}
