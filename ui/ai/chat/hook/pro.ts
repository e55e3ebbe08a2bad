import { inWords } from '@/common/reasons'
import { fileAt } from '@/making/chat/handoff'
import type { StoredAttachment } from '@/making/chat/messages'
import { chatTitleFrom, fullAnalysis } from '@/making/chat/pieces'
import { type SavedMark, savedSpecFor, uniqueUploadNames } from '@/making/chat/saved'
import { chatTypeFor } from '@/making/chat/storage'
import { type ProFile, type RunJob, type RunRegistry, runRegistry } from '@/making/runs'
import { editorOf } from '@/making/world/projects'
import { missingVideo } from '../commands'
import type { Chat } from './chat'
import { tellFailure } from './failure'
import { projectOf } from './project'
import type { Request } from './request'
import type { AIChatInputs } from './types'

/** Chats whose last run was held up by the editing backend: the next one only warns. */
const heldUp = new Set<string>()

export function noteHeldUp(chatId: string, preflight: unknown): void {
  if (preflight === 'blocked' || preflight === 'override') heldUp.add(chatId)
  else heldUp.delete(chatId)
}

/** Why a chat takes no further run now. */
function refusalBy({ kind, status, review }: RunJob): string {
  if (review) return 'In diesem Chat wartet ein Auto-Lauf auf deine Freigabe — erst freigeben oder stoppen.'
  if (status === 'waiting')
    return 'In diesem Chat wartet ein Pro-Lauf auf Antworten — erst antworten oder stoppen.'
  return `In diesem Chat läuft bereits ein ${{ pro: 'Pro-Lauf', auto: 'Auto-Lauf', standard: 'Lauf' }[kind]}.`
}

async function fileOf({ sourcePath, fileName }: StoredAttachment): Promise<ProFile> {
  const file = await fileAt(sourcePath, fileName)
  if (!file) throw new Error(missingVideo(fileName))
  return file
}

const isOfPlan = (one: StoredAttachment | undefined) =>
  (one?.saved as SavedMark | undefined)?.kind === 'plan_target'

async function proVideosOf(attachments: readonly StoredAttachment[]) {
  const targets = attachments.filter(({ slot }) => slot === 'target')
  const reference = attachments.find(({ slot }) => slot === 'reference')
  const followed = reference ?? targets[0]
  const proRefFile = followed?.sourcePath ? await fileOf(followed) : null
  const proTargetFiles = await Promise.all(targets.map(fileOf))
  return {
    proRefFile,
    isOwnReference: !reference && targets.length > 0,
    proTargetFiles,
    uploadNames: uniqueUploadNames(proTargetFiles),
    // What was saved of a plan's video is the plan's, and no analysis.
    saved: savedSpecFor(isOfPlan(followed) ? null : followed, targets),
    sourceUrls: {
      reference: followed?.sourceUrl ?? null,
      targets: targets.map(({ sourceUrl }) => sourceUrl ?? null),
    },
  }
}

interface ProStart {
  chatId: string
  /** Where the request was written, whose settings count. */
  fromChatId?: string
  projectId: string | null
  projectPath: string | null
  projectName?: string | null
  autoNamed?: boolean
  text: string
  attachments: readonly StoredAttachment[]
  parentRequestId?: string | null
  /** The project was made for this request. */
  isFresh?: boolean
  isPinned?: boolean
  /** The request stands in the chat already. */
  isShown?: boolean
}

/** Has videos cut in the chat's project. Fails with the reason when it may not start. */
export async function startProRun(start: ProStart, registry: Pick<RunRegistry, 'startRun'> = runRegistry) {
  const { chatId, fromChatId = chatId, projectId, projectPath, projectName = null, text, attachments } = start
  const active = runRegistry.activeRunForChat(chatId)
  if (active) throw new Error(refusalBy(active))
  const videos = await proVideosOf(attachments)
  const live = editorOf(projectPath)
  // It cuts what the user sees.
  await live?.save(false)
  const promptLabel = chatTitleFrom(
    text,
    attachments.map(({ fileName }) => fileName),
  )
  const run = registry.startRun({
    kind: 'pro',
    chatId,
    projectId,
    projectPath,
    projectName: projectName ?? promptLabel,
    autoNamed: start.autoNamed,
    prompt: text,
    userMessage: !start.isShown,
    attachments,
    preview: promptLabel,
    turn: {
      text,
      promptLabel,
      modelId: 'gateway',
      engine: 'vdm2',
      fullAnalysis: fullAnalysis.get(),
      auto: chatTypeFor(fromChatId) !== 'crafting',
      duzOverride: heldUp.has(chatId),
      pinned: start.isPinned ?? false,
      ...videos,
      existingProject: projectPath
        ? { projectPath, projectId, projectName, live, fresh: start.isFresh ?? false }
        : null,
      parentRequestId: start.parentRequestId ?? null,
    },
  })
  if (!run) throw new Error('In diesem Chat läuft bereits ein Lauf.')
  return run
}

/** The same for a chat that is shown, which tells why it may not start. */
export async function startProIn(
  chat: Chat,
  inputs: AIChatInputs,
  { chatId, text, attachments }: Pick<Request, 'chatId' | 'text' | 'attachments'>,
  isShown = false,
) {
  try {
    const place = { chatId, ...projectOf({ ...chat.state.get(), chatId }, inputs), isPinned: chat.isPinned() }
    return await startProRun({ ...place, text, attachments, isShown })
  } catch (error) {
    tellFailure(chat, chatId, inWords(error), isShown ? '' : text)
    return null
  }
}
