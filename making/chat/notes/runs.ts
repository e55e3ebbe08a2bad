import { isRecord } from '@/common/basics'
import type { ChatMessage } from '@/making/chat/messages'
import type { ChatRunRecord } from '@/making/chat/records'
import type { ProAttachments } from '../handoff'
import { clipPlanText, quoted } from './text'

const MOST_ORDER_LETTERS = 4000

const isText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

const DO_THE_PLAN = [
  'When the user asks to apply, finish or check the plan: call `list_state`, compare every plan line with the timeline, then do EVERY line that is missing, one tool call per turn, in plan order.',
  'Give your final answer only when every line is done or was tried, and list the lines that could not be done at its end.',
  'A request for a new version, a re-edit, or other or more scenes is not a request to apply this plan again: it is one for `recut_in_new_project`.',
].join(' ')

interface ProSummary {
  plan?: unknown
  droppedLines?: unknown
  appliedCount?: unknown
  projectName?: unknown
  projectPath?: unknown
  /** It edited a project that was there. */
  existing?: unknown
  outcome?: unknown
}

/** What a pro run did, with its editing plan: the user speaks about it by that name. */
export function proRunNote(summary: unknown): string | null {
  if (!isRecord(summary)) return null
  const { plan, droppedLines, appliedCount, projectName, projectPath, existing, outcome }: ProSummary =
    summary
  const dropped = Array.isArray(droppedLines) ? droppedLines.filter(isText) : []
  const isCounted = typeof appliedCount === 'number'
  if (!isText(plan) && dropped.length === 0 && !isCounted) return null
  const applied = isCounted ? `${appliedCount} actions applied` : 'applied'
  const project = isText(projectName) ? `project ${quoted(projectName)}` : 'a project'
  const place = isText(projectPath) ? ` at ${projectPath}` : ''
  const did = existing
    ? `edited the OPEN timeline (${applied})`
    : `built ${project}${place} (${applied}) — that project is what is open now`
  return [
    `Previous run in this chat: Pro-Modus ${outcome || 'finished'} — it wrote an editing plan and automatically ${did}.`,
    ...(dropped.length > 0
      ? [
          'Plan lines the automatic step could NOT apply (do these yourself if a tool can):',
          ...dropped.map((line) => `  ${line.trim()}`),
        ]
      : []),
    ...(isText(plan)
      ? ["THE EDITING PLAN (the user calls this 'the editing plan' / 'der Schnittplan'):", clipPlanText(plan)]
      : []),
    DO_THE_PLAN,
  ].join('\n')
}

const OUTCOMES: Partial<Record<ChatRunRecord['status'], string>> = {
  done: 'finished',
  stopped: 'was stopped by the user',
}

/** Who changes an order says only what is to be different. */
const unmadeNote = (prompt: string, outcome: string) =>
  [
    `Previous run in this chat: Auto-Modus ${outcome} before its video was finished. What was ordered: ${quoted(prompt, MOST_ORDER_LETTERS)}.`,
    'Unless `list_state` shows clips of it, there is no video yet.',
    "The user's next request may change that order (length, language, format, music, who or what is in it, how it looks): then call `generate_video` with the WHOLE order as it is now, never with the change alone.",
  ].join(' ')

function autoRunNote({ prompt, summary, status }: ChatRunRecord, outcome: string): string {
  const { appliedCount, title, clipCount, durationSeconds } = summary ?? {}
  if (status !== 'done' && typeof appliedCount !== 'number') return unmadeNote(prompt, outcome)
  const target =
    typeof appliedCount === 'number'
      ? `and applied ${appliedCount} actions to the OPEN timeline`
      : 'into the OPEN timeline'
  const size = [
    clipCount ? `${clipCount} clips` : '',
    typeof durationSeconds === 'number' ? `${Math.round(durationSeconds)} s` : '',
  ].filter(Boolean)
  const parts = [
    `Previous run in this chat: Auto-Modus ${outcome} — it generated a video from the brief ${quoted(prompt, MOST_ORDER_LETTERS)}`,
    target,
    isText(title) ? `(title ${quoted(title)})` : '',
    size.length > 0 ? `— ${size.join(', ')}` : '',
  ]
  return [
    `${parts.filter(Boolean).join(' ')}.`,
    "The user's next request most likely refers to that video. Call list_state before editing it.",
    'Only when they want it made once more, as no edit can change it (spoken in another language, another story), call `generate_video` with the WHOLE order as it is then.',
  ].join(' ')
}

/** What waits for the user's yes: they may ask about its price before they agree. */
export function offerNote(messages: readonly ChatMessage[]): string | null {
  const offer = messages.findLast((message) => message.role === 'auto_gate')
  if (offer?.role !== 'auto_gate' || offer.decision || !offer.estimate) return null
  const { sceneCount, shotCount, outputSeconds = 0, engineName, costUsd = 0, costs = [] } = offer.estimate
  const parts = costs.map(({ what, provider, usd }) => `${what} by ${provider} $${usd.toFixed(2)}`)
  return [
    `A film waits for the user's yes, and nothing is paid yet: ${sceneCount} scenes, ${shotCount} clips, ${Math.round(outputSeconds)} s, made by ${engineName}, about $${costUsd.toFixed(2)} once${parts.length > 0 ? ` (${parts.join(', ')})` : ''}.`,
    'They agree by its card or a plain "ja". Answer what they ask about it; start no other film.',
  ].join(' ')
}

/** What the chat's last request did, when it was one of the long runs. */
export function runRecordNote(record: ChatRunRecord | null | undefined): string | null {
  if (!record || record.status === 'running') return null
  const outcome = OUTCOMES[record.status] ?? 'failed'
  if (record.mode === 'auto') return autoRunNote(record, outcome)
  if (record.mode !== 'pro') return null
  const note = proRunNote({ ...record.summary, outcome })
  if (note) return note
  const own = record.detachedProject
  const project = own
    ? `${quoted(own.name || own.id || 'Projekt')}${own.path ? ` at ${own.path}` : ''}`
    : 'a project'
  return `Previous run in this chat: Pro-Modus ${outcome} — it was to build ${project} from the attached clips, but produced no editing plan. Call list_state to see what the timeline holds.`
}

/** Keeps the model from generating new pictures for a film that the user has. */
export function footageNote(
  clips: Pick<ProAttachments, 'reference' | 'targets' | 'fromChat'> | null | undefined,
): string | null {
  if (!clips?.targets?.length) return null
  const place = clips.fromChat ? `in their earlier chat ${quoted(clips.fromChat.title)}` : 'in this chat'
  const targets = clips.targets.map(({ fileName }) => quoted(fileName || 'Video')).join(', ')
  // Without an example the first of them stands in its place, and is none.
  const { fileName, sourcePath } = clips.reference ?? {}
  const isExample = fileName && !clips.targets.some((target) => target.sourcePath === sourcePath)
  const reference = isExample ? `, reference video ${quoted(fileName)}` : ''
  return `The user's own footage ${place} (from a Pro run): target video ${targets}${reference}. A request to edit, re-cut or change "the video" or "the same video" is about this footage; never generate new footage for it.`
}
