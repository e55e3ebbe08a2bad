import { createShadow, type OpenProject, type ShadowProject } from '@/common/editing'
import type { EditorState } from '@/common/project'
import type { QwenTransport } from '@/making/model'
import { runTimelineCheck, type TimelineCheck } from '../check'
import { createKnownPlaces, type KnownPlaces } from '../places'
import type { PlannedCall } from '../plannedCalls'
import type { ChatMessage, RunTool, ToolInput, Toolsets } from '../types'
import { wordsOfUser } from './addresses'
import type { AgentEvent, AgentLoopOptions } from './types'

/** What one request of the user carries from turn to turn. */
export interface Run {
  readonly instruction: string
  /** What the user has said in this chat. */
  readonly words: string
  /** It asks for nothing that a tool could do. */
  readonly isTalk: boolean
  readonly live: OpenProject
  readonly transport: QwenTransport
  readonly check: TimelineCheck
  readonly extraTools: ReadonlyMap<string, RunTool>
  readonly toolsets: Toolsets
  readonly maxTurns: number
  readonly signal: AbortSignal | undefined
  readonly messages: ChatMessage[]
  readonly tell: (event: AgentEvent) => void
  /** While changes are staged; a fresh one after the project itself was changed. */
  shadow: ShadowProject | undefined
  base: EditorState
  /** Of the project itself, on which people go on editing. */
  readonly places: KnownPlaces
  turns: number
  calls: number
  /** Whether anything came of the calls: something was changed, staged or started. */
  hasActed: boolean
  /** How often each exact call came. */
  readonly seen: Map<string, number>
  /** Turns in a row that brought nothing but calls that came before. */
  circles: number
  /** The calls whose changes are staged. */
  planned: PlannedCall[]
  /** Successful calls that changed something. */
  readonly done: { name: string; input: ToolInput }[]
  /** Notes that are sent once. */
  readonly notes: Set<string>
  promises: number
  /** The tool that the request needs, until it was called. */
  owed: RunTool | undefined
  /** Another run does the request now; only an answer is left. */
  isHandedOver: boolean
}

export function createRun(options: AgentLoopOptions, conversation: readonly ChatMessage[]): Run {
  const { project, reviewMode, extraTools = [], onProgress } = options
  const instruction = options.instruction?.trim() ?? ''
  return {
    instruction,
    words: wordsOfUser(instruction, conversation),
    isTalk: options.isTalk === true,
    live: project,
    transport: options.transport,
    check: options.check ?? runTimelineCheck,
    extraTools: new Map(extraTools.map((tool) => [tool.name, tool])),
    toolsets: options.toolsets ?? {},
    maxTurns: options.maxTurns ?? Number.POSITIVE_INFINITY,
    signal: options.signal,
    messages: [],
    tell: (event) => onProgress?.(event),
    shadow: reviewMode ? createShadow(project) : undefined,
    base: project.state(),
    places: createKnownPlaces(project.state()),
    turns: 0,
    calls: 0,
    hasActed: false,
    seen: new Map(),
    circles: 0,
    planned: [],
    done: [],
    notes: new Set(),
    promises: 0,
    owed: extraTools.find(({ owed }) => owed),
    isHandedOver: false,
  }
}

export const editedProject = (run: Run): OpenProject => run.shadow ?? run.live
