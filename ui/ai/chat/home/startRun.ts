import { isRecord, messageOf } from '@/common/basics'
import { engineFps } from '@/common/generation'
import { aspectRatioById } from '@/common/geometry'
import {
  fileAt,
  type NewProjectRun,
  type ProAttachments,
  requestOpenChatTab,
  runTargetFor,
  withVideos,
} from '@/making/chat/handoff'
import type { StoredAttachment } from '@/making/chat/messages'
import { chatTitleFrom } from '@/making/chat/pieces'
import { loadChatList, projectChatId, projectIdFromChatId, upsertChatMessages } from '@/making/chat/storage'
import { WithoutModel } from '@/making/model'
import { type RunRegistry, runRegistry } from '@/making/runs'
import { gatewayBaseUrl } from '@/ui/ai/backends'
import { missingVideo } from '../commands'
import { filmOf, type HandoffOptions, type HandoffResult, notice, startProRun } from '../hook'
import { createProjectFromPrompt } from './createProject'

/** Without a chat that it was written in, the new project opens. */
export interface RunRequest
  extends Omit<NewProjectRun, 'projectType' | 'resolution'>,
    Partial<HandoffOptions> {
  projectType?: 'video' | 'graphic'
  resolution?: { width: number; height: number } | null
}

interface Surroundings {
  projects: readonly { id: string; name: string; path: string | null; projectType?: 'video' | 'graphic' }[]
  openProject: (path: string) => void
  notifyError: (message: string) => void
  registry?: Pick<RunRegistry, 'startRun' | 'requestOpen'>
  create?: typeof createProjectFromPrompt
}

interface Place {
  chatId: string
  projectId: string | null
  projectPath: string
  projectName?: string
  /** Its name comes from the request and may get better. */
  autoNamed?: boolean
}

/** What was ordered last, and the project that such a film needs; one that is there says its shape. */
async function filmOrder(
  { prompt, order, reading }: RunRequest,
  attachments: RunRequest['attachments'],
  projectPath: string | null,
) {
  const { orderFor } = await import('@/making/auto')
  const there = await filmOf(projectPath)
  const asked = await orderFor(prompt, order, there, reading, projectPath)
  const brief = await withVideos(asked, attachments, there)
  const ratio = aspectRatioById(brief.ratioId)
  const folderPath = brief.projectFolder?.path
  return {
    brief: { ...brief, needsYes: reading === null },
    resolution: ratio,
    fps: engineFps(brief.engineId),
    folderPath,
  }
}

/** What a run builds on that another one has asked for. */
function basisOf({ reference, targets }: ProAttachments): string {
  const names = [reference, ...targets].flatMap(({ saved }) =>
    isRecord(saved) && saved.name ? [`„${saved.name}“`] : [],
  )
  if (names.length > 0)
    return `Standard-Modus: neuer Schnitt aus gespeicherten Einträgen (${[...new Set(names)].join(', ')}).`
  const videos = targets.map(({ fileName }) => fileName).join(', ')
  return `Standard-Modus: neuer Schnitt aus der fertigen Analyse von „${videos}“ — schon Analysiertes wird wiederverwendet, nur Neues wird analysiert.`
}

const asAttachments = ({ reference, targets }: ProAttachments): StoredAttachment[] => {
  // Where nothing else was to be followed, the first video stands for it.
  const isOwn = reference.sourcePath !== null && reference.sourcePath === targets[0]?.sourcePath
  return [
    ...(isOwn ? [] : [{ slot: 'reference' as const, ...reference }]),
    ...targets.map((target) => ({ slot: 'target' as const, ...target })),
  ]
}

/** Carries a request out in the project of its chat, or in a new one. */
export async function startRunForPrompt(
  request: RunRequest,
  {
    projects,
    openProject,
    notifyError,
    registry = runRegistry,
    create = createProjectFromPrompt,
  }: Surroundings,
): Promise<HandoffResult> {
  const { prompt, mode, fromChatId, fromDraft, name, projectType, resolution, noOpen } = request
  const attachments = request.attachments ?? (request.clips && asAttachments(request.clips))
  const projectId = projectIdFromChatId(fromChatId)
  const target = runTargetFor({
    chatId: fromChatId,
    draft: fromDraft,
    projectId,
    chatList: loadChatList(),
    projects,
  })
  const own = projects.find(({ id }) => id === projectId)
  const isGraphic = own?.projectType === 'graphic'
  const shown = target.kind === 'existing' && !isGraphic ? target.projectPath : null
  const film = mode === 'auto' ? await filmOrder(request, attachments, shown) : null
  const isPro = gatewayBaseUrl() !== '' && (mode ?? (request.clips && 'pro')) === 'pro'
  const start = async (place: Place, isFresh = false): Promise<HandoffResult> => {
    if (isPro && attachments) {
      const { clips } = request
      const parentRequestId = clips?.parentRequestId
      const work = { fromChatId, text: prompt, attachments, parentRequestId, isFresh }
      return startProRun({ projectName: null, ...place, ...work }, registry).then(
        ({ finished }) => {
          if (clips) upsertChatMessages(place.chatId, [notice(basisOf(clips))])
          return { ok: true, chatId: place.chatId, finished }
        },
        (error) => ({ ok: false, error: messageOf(error) }),
      )
    }
    const run = registry.startRun({
      ...(film ? { kind: 'auto', brief: film.brief } : { kind: 'standard' }),
      ...place,
      prompt,
      userMessage: true,
      attachments,
      reading: request.reading,
      preview: chatTitleFrom(
        prompt,
        attachments?.map(({ fileName }) => fileName),
      ),
    })
    if (!run) return { ok: false, error: 'In diesem Chat läuft bereits ein Lauf.' }
    return { ok: true, chatId: place.chatId, finished: run.finished }
  }

  // A film of a graphic's chat gets a project of its own: the graphic has no timeline that would show it.
  const isFilmOfGraphic = isGraphic && (film !== null || (isPro && !!attachments))
  if (target.kind === 'existing' && projectType !== 'graphic' && !isFilmOfGraphic)
    return start({
      chatId: target.chatId,
      projectId,
      projectPath: target.projectPath,
      projectName: own?.name,
    })

  /** A chat answers what was written in it. */
  const refuse = (error: string): HandoffResult => {
    if (!fromChatId) notifyError(error)
    return { ok: false, error }
  }
  let project: Awaited<ReturnType<typeof create>>
  try {
    // Without its videos an empty project would be all that comes of it.
    for (const { sourcePath, fileName } of (isPro && attachments) || [])
      if (sourcePath && !(await fileAt(sourcePath))) return refuse(missingVideo(fileName))
    project = await create(prompt, name, {
      projectType,
      mode: isPro && attachments ? 'pro' : film ? 'auto' : 'standard',
      fileNames: attachments?.map(({ fileName }) => fileName),
      resolution: resolution ?? film?.resolution,
      fps: film?.fps,
      folderPath: film?.folderPath,
      signal: request.signal,
    })
  } catch (error) {
    const reason = messageOf(error)
    return refuse(error instanceof WithoutModel ? reason : `Projekt konnte nicht erstellt werden: ${reason}`)
  }
  if (!project)
    return refuse('Dafür braucht es die Desktop-App — im Browser lässt sich kein Projekt anlegen.')
  const { projectId: id, projectPath, name: projectName } = project
  const place = { chatId: projectChatId(id)!, projectId: id, projectPath, projectName, autoNamed: true }
  const result = await start(place, true)
  if (fromChatId || !result.ok) return { ...result, projectName }
  if (noOpen) {
    registry.requestOpen({ chatId: result.chatId })
    return { ...result, projectName }
  }
  registry.requestOpen(projectPath)
  requestOpenChatTab(globalThis.sessionStorage, { chatId: result.chatId, projectPath })
  openProject(projectPath)
  return { ...result, projectName }
}
