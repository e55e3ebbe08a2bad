/*
 * Brings a project of the editing backend to this machine and reports its progress to the pages.
 * An import first looks for a local project with the same origin, then tries the project archive,
 * and in certain cases builds a project from the finished film. Simultaneous requests for one id
 * share a single run. Failures end as an answer with `success: false` and an `error` progress, not
 * as a rejection.
 */
import type { ProjectManifest } from '@/common/project'
import type { MaterializeProgress, MaterializeRequest } from '@/host/bridge'
import { createSharedWork, messageOf, readJsonFile } from '@/host/ground'
import { handle, handleAnswering, notifyPages, type Sender } from '@/host/handlers'
import { type FoundOrigin, manifestPath, scanOrigins } from '@/host/projects'
import { materializeFromOutput } from './output'
import { type Import, withImport } from './run'
import { NoProjectError } from './staged'
import { materializeFromTarball } from './tarball'

type Tell = (progress: Omit<MaterializeProgress, 'requestId' | 'duzProjectId'>) => void

/**
 * duzGet puts the status on its error. A failure of streamDownload carries none, so a 404 for a
 * plain file is not counted here by itself.
 */
const isMissing = (error: unknown) => (error as { status?: number }).status === 404

/** Render jobs whose archive was no project; the backend may yet write it anew. */
const refused = new Set<string>()

const DAMAGED =
  'Das Projekt ist beschädigt angekommen. Versuche es noch einmal: Bleibt es dabei, kommt nur das fertige Video.'

/**
 * The whole project where there is one. Only where there is none the film stands for it: a project that could not be
 * loaded today can be had tomorrow.
 */
async function materialize(work: Import) {
  if (work.renderJobId === null) {
    work.warnings.push('Kein Render-Job bekannt — Projektarchiv übersprungen.')
    return materializeFromOutput(work)
  }
  try {
    return await materializeFromTarball(work)
  } catch (error) {
    const isDamaged = error instanceof NoProjectError
    // A lost connection or a full disk, for example, ends the import here, so that a later attempt
    // can still get the whole project.
    if (!isMissing(error) && !isDamaged) throw error
    const renderJobId = String(work.renderJobId)
    // The first damaged archive of a job is an error that asks for another try; the second lets
    // the film through. The set lives in memory, so after a restart the count begins anew.
    if (isDamaged && !refused.has(renderJobId)) {
      refused.add(renderJobId)
      throw new Error(DAMAGED, { cause: error })
    }
    work.warnings.push(`Projektarchiv nicht verwendbar: ${messageOf(error)}`)
    return materializeFromOutput(work)
  }
}

async function alreadyThere({ projectPath, origin }: FoundOrigin) {
  // A manifest that can't be read gives an empty project id, yet the project still counts as
  // there.
  const manifest = await readJsonFile<ProjectManifest>(manifestPath(projectPath)).catch(() => null)
  const projectId = manifest?.project_id ?? ''
  const mode = origin.mode ?? 'tarball'
  return { success: true as const, alreadyExisted: true, projectPath, projectId, mode, warnings: [] }
}

async function importProject(request: MaterializeRequest, tell: Tell) {
  // The same array goes through withImport into the work, which adds to it. It is created outside
  // the `try` so that a failed answer carries the warnings gathered so far.
  const warnings: string[] = []
  try {
    const known = (await scanOrigins()).get(String(request.duzProjectId))
    if (known) {
      tell({ phase: 'done', message: 'Projekt ist bereits lokal.' })
      return await alreadyThere(known)
    }
    const made = await withImport(request, warnings, tell, materialize)
    tell({ phase: 'done', message: 'KI-Projekt importiert.' })
    return { success: true as const, alreadyExisted: false, warnings, ...made }
  } catch (error) {
    console.error('[DuzMaterializer] failed:', error)
    tell({ phase: 'error', message: messageOf(error) })
    return { success: false as const, error: messageOf(error), warnings }
  }
}

/** Whoever asks for a project that is on its way gets the same answer. */
const shared = createSharedWork<Awaited<ReturnType<typeof importProject>>, never>()

export function materializeDuzProject(request: MaterializeRequest, tell: Tell) {
  // The id is made a string for the key, so 12 and "12" share one import.
  const id = String(request.duzProjectId ?? '')
  if (!id) return Promise.resolve({ success: false as const, error: 'duzProjectId fehlt', warnings: [] })
  return shared(id, () => importProject({ ...request, duzProjectId: id }, tell))
}

/** All windows hear of the end: each of them may list projects. */
const progressTo =
  (sender: Sender, { duzProjectId, requestId = null }: MaterializeRequest): Tell =>
  (progress) => {
    // The ids are added here because the import reports its progress without them.
    const told = { requestId, duzProjectId: String(duzProjectId), ...progress }
    if (progress.phase === 'done' || progress.phase === 'error')
      notifyPages('project:materializeProgress', told)
    else sender.notify('project:materializeProgress', told)
  }

export function registerProjectImport() {
  handle('project:materializeDuz', (sender, request) =>
    materializeDuzProject(request, progressTo(sender, request)),
  )
  handleAnswering(
    'project:listDuzOrigins',
    async () => ({
      success: true as const,
      origins: [...(await scanOrigins())].map(([duzProjectId, { projectPath, origin }]) => ({
        duzProjectId,
        projectPath,
        renderJobId: origin.render_job_id ?? null,
        mode: origin.mode ?? null,
        materializedAt: origin.materialized_at ?? null,
      })),
    }),
    { origins: [] },
  )
}
