import { getOrMake } from '@/common/basics'
import { type DuzOrigin, MAIN_COMPOSITION_ID, withOpen } from '@/common/project'
import { inWords } from '@/common/reasons'
import type { DuzRecipe } from '@/common/recipe'
import { createStore } from '@/common/store'
import { desktop } from '@/host/bridge'
import {
  type DuzJob,
  type EditedProject,
  getProject,
  leftOutOf,
  pollJobUntilTerminal,
  postRender,
  recipeToEditorState,
  serializeRecipe,
} from '@/making/editing-backend'
import { askConfirm } from '@/ui/editor/kit'
import type { EditorContextValue } from '@/ui/editor/state'

type JobStatus = 'idle' | 'submitting' | 'queued' | 'running' | 'completed' | 'failed'

export interface RenderJob {
  status: JobStatus
  /** 0 to 1. */
  progress: number
  error: string | null
  /** The new film, for players. */
  film: string | null
}

const IDLE: RenderJob = { status: 'idle', progress: 0, error: null, film: null }

export const isAtWork = ({ status }: Pick<RenderJob, 'status'>) =>
  status === 'submitting' || status === 'queued' || status === 'running'

/** It is done when its film is there to be seen. */
const statusOf = ({ status }: DuzJob): JobStatus =>
  status === 'failed' ? 'failed' : status === 'queued' ? 'queued' : 'running'

/** Without it the backend would lose its sources, and all that the editor doesn't show. */
async function readRecipe(projectPath: string): Promise<DuzRecipe> {
  const file = await desktop().fs.readFile(`${projectPath}/metadata/duz_recipe.json`)
  const recipe = file.success ? JSON.parse(new TextDecoder().decode(file.data)).recipe : null
  if (!recipe) throw new Error('Das Rezept dieses Projekts fehlt oder ist beschädigt.')
  return recipe
}

const confirmLeftOut = (things: readonly string[]) =>
  askConfirm({
    title: 'Nicht alles kommt mit',
    text: `Das Backend hat nur seine eigenen Quellen. Im neuen Video fehlen: ${things.join(', ')}. Mit allem, was hier zu sehen ist, wird das Video über „Exportieren“.`,
    confirmLabel: 'Trotzdem rendern',
  })

/** Sends an edited project back to the editing backend, and follows the new film wherever people go meanwhile. */
function createRenders(id: DuzOrigin['duz_project_id']) {
  const job = createStore<RenderJob>(IDLE)
  const patch = (change: Partial<RenderJob>) => job.set((now) => ({ ...now, ...change }))

  async function follow(jobId: string) {
    patch({ status: 'queued' })
    const onTick = (told: DuzJob) => {
      const { progress, error } = told
      patch({
        status: statusOf(told),
        error: error ? inWords(error) : null,
        ...(typeof progress === 'number' && { progress: Math.min(1, Math.max(0, progress)) }),
      })
    }
    const ended = await pollJobUntilTerminal(jobId, { onTick })
    if (ended.status === 'failed') return patch({ status: 'failed' })
    const film = (await getProject(id).catch(() => null))?.output_url ?? null
    patch({ status: 'completed', film })
  }

  const guarded = (work: () => Promise<void>) =>
    work().catch((error) => patch({ status: 'failed', error: inWords(error) }))

  return {
    job,
    /** Goes on with a film that was being made when the application was closed. */
    async resume() {
      const project = await getProject(id).catch(() => null)
      if (project?.status === 'processing' && project.latest_render_job_id && !isAtWork(job.get()))
        await guarded(() => follow(project.latest_render_job_id!))
    },
    render: (editor: EditorContextValue, origin: DuzOrigin) =>
      guarded(async () => {
        if (isAtWork(job.get())) return
        job.set({ ...IDLE, status: 'submitting' })
        const { currentProjectPath } = editor.view.get()
        if (!(await editor.saveProject())) throw new Error('Das Projekt konnte nicht gespeichert werden.')
        const { preservedFields } = recipeToEditorState({ recipe: await readRecipe(currentProjectPath!) })
        // Another composition may be open.
        const { tracks, media } = withOpen(editor.getState(), MAIN_COMPOSITION_ID)
        const { source_file_by_media_id: sourceFileByMediaId = {}, size_by_media_id: sizeByMediaId } = origin
        const project: EditedProject = { tracks, media, preservedFields, sourceFileByMediaId, sizeByMediaId }
        const missing = leftOutOf(project)
        if (missing.length > 0 && !(await confirmLeftOut(missing))) return job.set(IDLE)
        const recipe = serializeRecipe(project)
        const { job_id: jobId } = await postRender(id, { recipe })
        if (!jobId) throw new Error('Keine job_id vom Backend')
        await follow(jobId)
      }),
  }
}

const known = new Map<DuzOrigin['duz_project_id'], ReturnType<typeof createRenders>>()
export const rendersOf = ({ duz_project_id: id }: DuzOrigin) => getOrMake(known, id, () => createRenders(id))
