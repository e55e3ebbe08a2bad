import { untilAborted } from '@/common/async'
import { sleep } from '@/common/basics'
import { aspectRatioById } from '@/common/geometry'
import { fpsToRational } from '@/common/graphics'
import type { ModelCallFailure } from '@/common/models'
import { asFolderName, provisionalProjectName, takenNames, uniqueProjectName } from '@/common/names'
import { secondsToTicks } from '@/common/time'
import type { ChatModeId } from '@/making/chat/modes'
import { chatTitleFrom } from '@/making/chat/pieces'
import { isWithoutModel, modelFailure, WithoutModel } from '@/making/model'
import { applyActionsToProjectOnDisk } from '@/making/world/projects'
import { askProjectTitle, enterProject, whileAtWork } from '@/ui/projects'
import { newProjectRate } from '@/ui/settings'

interface NewProjectOptions {
  projectType?: 'video' | 'graphic'
  resolution?: { width: number; height: number } | null
  fileNames?: readonly string[]
  /** How its request is carried out: a gateway cuts videos without a language model here. */
  mode?: ChatModeId
  fps?: number
  /** Of the series or style that it belongs to. */
  folderPath?: string | null
  signal?: AbortSignal
}

const LANDSCAPE = { width: 1920, height: 1080 }
/** A project must not wait for a model that is only just loading. */
const TITLE_WITHIN_MS = 15_000

const GRAPHIC_SECONDS = 10

/** Its editor makes a composition too, but only after the run has begun: that would lay clips that nobody sees. */
const addComposition = (projectPath: string, size: typeof LANDSCAPE, fps: number) =>
  applyActionsToProjectOnDisk({
    projectPath,
    actions: ({ graphicDocument, canvasSettings }) => {
      if (graphicDocument) return null
      const duration = secondsToTicks(GRAPHIC_SECONDS)
      const background = canvasSettings?.backgroundColor ?? 'transparent'
      const params = { ...size, fps: fpsToRational(fps), duration, background }
      return [{ type: 'GFX_COMMAND', payload: { id: 'comp.new', params } }]
    },
  })

async function projectNames(): Promise<string[]> {
  const listing = await globalThis.desktopApi?.projectAPI.listAll().catch(() => null)
  return listing?.success ? takenNames(listing) : []
}

/** Projects have the shape that was ordered last, and lie in the folder that was chosen for this request. */
async function lastOrder(request: string) {
  const { currentFolder, inPlace, storedAutoBrief } = await import('@/making/auto')
  const { ratioId, projectFolder } = inPlace(storedAutoBrief(), null, request)
  return { ratio: aspectRatioById(ratioId), folder: (await currentFolder(projectFolder))?.path }
}

/** Makes the project that a request needs, named after what it is about. Null without the desktop. */
export async function createProjectFromPrompt(prompt: string, name = '', options: NewProjectOptions = {}) {
  const api = globalThis.desktopApi?.projectAPI
  if (!api) return null
  const { projectType = 'video', fileNames = [], fps = newProjectRate(), mode, signal } = options
  const order = projectType === 'video' ? await lastOrder(prompt) : null
  const resolution = options.resolution ?? order?.ratio
  const folderPath = mode === 'auto' ? options.folderPath : order?.folder
  let failure: ModelCallFailure | undefined
  const onFailure = (reason: ModelCallFailure) => void (failure = reason)
  const asked = () =>
    Promise.race([askProjectTitle({ prompt, fileNames, onFailure }), sleep(TITLE_WITHIN_MS)])
  const title = name || (await whileAtWork(null, () => untilAborted(asked(), signal))) || ''
  // Nobody could carry the request out: an empty project would be all that comes of it.
  if (mode !== 'pro' && failure && isWithoutModel(failure)) {
    const health = await globalThis.desktopApi?.qwen.health().catch(() => null)
    throw new WithoutModel(modelFailure(failure, health?.base_url ?? null))
  }
  // Another request may have made its project meanwhile.
  const existing = await projectNames()
  const wished = asFolderName(name)
  const chosen = wished
    ? uniqueProjectName(chatTitleFrom(wished), existing)
    : provisionalProjectName({ title, prompt, existing, fileNames })
  const size = resolution ? { width: resolution.width, height: resolution.height } : LANDSCAPE
  const answer = await api.create(chosen, {
    fps,
    resolution: size,
    sampleRate: 48_000,
    projectType,
    // The one that is open stays so.
    keepCurrentProject: true,
    ...(folderPath && { folderPath }),
  })
  if (!answer.success) throw new Error(answer.error || 'unbekannter Fehler')
  const { projectId, projectPath } = answer
  if (projectType === 'graphic') await addComposition(projectPath, size, fps)
  enterProject({ name: chosen, id: projectId, path: projectPath, projectType, fps })
  return { projectId, projectPath, name: chosen }
}
